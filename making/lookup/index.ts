export { type ArchiveAnswer, type ArchivePicture, picturesAmong } from './archive'
export { COMMONS_API, lookupCommons } from './commons'
export * from './context'
export * from './entities'
export {
  bytesToReference,
  defaultFetchBytes,
  type FetchBytes,
  type Fetched,
  fetchJson,
  looksLikeImage,
  textOf,
  withQuery,
} from './fetch'
export { namesMatch } from './names'
export { lookupOpenFoodFacts } from './products'
export { parseDuckDuckGo, searchWeb, type WebResult } from './searchWeb'
export { lookupSubject, usesWebLookup } from './subject'
export {
  type Article,
  isDisambiguation,
  lookupWikipedia,
  searchWikipedia,
  WIKIPEDIA,
  wikipediaApi,
  wikipediaArticle,
  wikipediaPagePictures,
} from './wikipedia'
