/*
 * Asks the Wikipedia API for articles and reduces them to a short plain description and a lead
 * picture, or lists the pictures of one article. The language picks the site, and `askArchive`
 * makes the requests. Searching and looking up by title share the same article parameters, and
 * both refuse disambiguation pages, whose text and picture describe no single thing.
 */
import { type ArchivePage, type ArchivePicture, askArchive, type FoundPhoto, picturesAmong } from './archive'
import type { FetchBytes } from './fetch'

const SITES = { en: 'https://en.wikipedia.org', de: 'https://de.wikipedia.org' }
export const WIKIPEDIA = 'wikipedia.org'

/**
 * Only the beginning counts: "de-AT" goes to the German site, while "fr" goes to the English one.
 */
const siteFor = (language: string) => (/^de/i.test(language) ? SITES.de : SITES.en)
export const wikipediaApi = (language: string) => `${siteFor(language)}/w/api.php`

export const wikipediaArticle = (title: string, language = 'en') =>
  `${siteFor(language)}/wiki/${encodeURIComponent(title.replaceAll(' ', '_'))}`

interface Lookup {
  fetchBytes: FetchBytes
  language?: string
}

export type Article = NonNullable<Awaited<ReturnType<typeof searchWikipedia>>>

const DISAMBIGUATION = /\bmay (also )?refer to\b|(?<!\p{L})steht für(?!\p{L})|bezeichnet:?\s*$/iu

/**
 * The page property settles it even when its value is empty; the wording is a second sign, sought
 * in the first 300 characters so that a later mention doesn't rule out a real article.
 */
export const isDisambiguation = ({ pageprops, extract = '' }: ArchivePage): boolean =>
  pageprops?.disambiguation !== undefined || DISAMBIGUATION.test(extract.slice(0, 300))

/** After a sentence, not after a date, an initial or an abbreviation: "14. März", "J. R. Ewing", "z. B." */
const BETWEEN_SENTENCES = /(?<=[.!?])(?<!(?<![\p{L}\d])(?:\d{1,2}|\p{L}|Dr|St)\.)\s+/u

/**
 * The limit `most` is applied after joining, so a long sentence may be cut in the middle of a
 * word.
 */
const firstSentences = (text: string, count: number, most: number) =>
  text.trim().split(BETWEEN_SENTENCES).slice(0, count).join(' ').slice(0, most)

function pictureOf({ original, title }: ArchivePage, asked: string): FoundPhoto | null {
  const url = original?.source
  if (!url) return null
  const mimeType = /\.png$/i.test(url) ? 'image/png' : 'image/jpeg'
  return { url, fallbackUrl: null, source: WIKIPEDIA, credit: `Wikipedia — ${title ?? asked}`, mimeType }
}

const ARTICLE = {
  prop: 'pageimages|extracts|pageprops',
  ppprop: 'disambiguation',
  piprop: 'original',
  exintro: 1,
  explaintext: 1,
  redirects: 1,
}

export async function searchWikipedia(
  query: string,
  { fetchBytes, language = 'en', sentences = 3 }: Lookup & { sentences?: number },
) {
  const words = query.trim()
  if (!words) return null
  const search = { generator: 'search', gsrsearch: words, gsrlimit: 3, exlimit: 3 }
  const pages = await askArchive(fetchBytes, wikipediaApi(language), { ...search, ...ARTICLE })
  // Hits are ordered by their search rank in `index`, not by their place in the answer. A page
  // without an id drops out as well, because `undefined > 0` is false.
  const best = pages
    .filter((page) => page.pageid! > 0 && page.extract?.trim() && !isDisambiguation(page))
    .sort((a, b) => (a.index ?? 0) - (b.index ?? 0))[0]
  if (!best) return null
  const description = firstSentences(best.extract!, sentences, 700)
  return { title: best.title ?? words, description, picture: pictureOf(best, words) }
}

export async function lookupWikipedia(
  title: string,
  { fetchBytes, language = 'en' }: Lookup,
): Promise<Pick<Article, 'description' | 'picture'> | null> {
  const [page] = await askArchive(fetchBytes, wikipediaApi(language), { ...ARTICLE, titles: title })
  if (!page || page.missing !== undefined || !(page.pageid! > 0) || isDisambiguation(page)) return null
  // Unlike the search, this accepts an article without an extract: the description is then empty,
  // but its picture can still be used.
  return { picture: pictureOf(page, title), description: firstSentences(page.extract ?? '', 2, 400) }
}

export async function wikipediaPagePictures(
  article: string,
  { fetchBytes, language = 'en' }: Lookup,
): Promise<ArchivePicture[]> {
  const titles = article.trim()
  if (!titles) return []
  const pages = await askArchive(fetchBytes, wikipediaApi(language), {
    generator: 'images',
    titles,
    gimlimit: 'max',
    redirects: 1,
    prop: 'imageinfo',
    iiprop: 'url|mime|size',
    iiurlwidth: 640,
  })
  return picturesAmong(pages, `Wikipedia — ${titles}`)
}
