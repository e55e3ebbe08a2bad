/*
 * Builds the record of functions through which the clip search reaches web sources, stock
 * libraries, local models and project files. Much of it binds the shared byte fetcher to functions
 * from elsewhere or unwraps answers of the desktop bridge. The record is made at the first request
 * and then kept in a module variable, so the bridge and the fetcher are looked up once for all
 * later searches.
 */
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { defaultFetchBytes, searchWikipedia } from '@/making/lookup'
import {
  importStockAsset,
  searchPexelsImages,
  searchPexelsVideos,
  searchPixabayImages,
  searchPixabayVideos,
} from '@/making/stock'
import { loadLink } from '@/making/world/links'
import { hasApiKey } from '@/making/world/proxy'
import { frameSignature, stripSignatures } from '../../framing'
import { downloadPicture, frameAt, readPicture } from '../../pictures'
import { resolveNamed } from '../candidates'
import { searchCommons, searchOpenverse } from './archives'
import { canvasContactSheet, canvasTiles } from './draw'
import { cutSection, importFile } from './files'
import { askText, askVision } from './models'
import type { WebSearchDeps } from './types'
import { searchVideos, searchWebOrFail } from './videos'

function build(): WebSearchDeps {
  const { webSearch, assetAPI } = desktop()
  const fetchBytes = defaultFetchBytes()
  // Without a fetcher this is null, and spreading null adds no keys. These sources are then absent
  // from the record instead of present and failing, which fits the optional members of
  // WebSearchDeps.
  const byFetching = fetchBytes && {
    searchWeb: (phrase: string) => searchWebOrFail(phrase, fetchBytes),
    openverse: (phrase: string) => searchOpenverse(phrase, fetchBytes),
    commons: (phrase: string) => searchCommons(phrase, fetchBytes),
    wikipedia: (phrase: string) => searchWikipedia(phrase, { fetchBytes }),
    research: (name: string, { language }: { language: string }) =>
      resolveNamed(name, { fetchBytes, language }),
  }
  return {
    ...byFetching,
    // Stays in the record without a fetcher, because this search also asks the desktop bridge.
    youtube: (phrase) => searchVideos(phrase, fetchBytes),
    async ddgImages(phrase) {
      // A failed picture search throws, unlike the film lookups below, which turn a failure into
      // null. The caller can thus tell a source in trouble from one that found nothing.
      return orThrow(await webSearch.images(phrase), 'DuckDuckGo-Bilder fehlgeschlagen').images
    },
    // Without a key a library has nothing to say, which is no fault.
    searchPexelsImages: async (...ask) => (hasApiKey('pexels') ? searchPexelsImages(...ask) : { images: [] }),
    searchPexelsVideos: async (...ask) => (hasApiKey('pexels') ? searchPexelsVideos(...ask) : { videos: [] }),
    searchPixabayImages: async (...ask) =>
      hasApiKey('pixabay') ? searchPixabayImages(...ask) : { images: [] },
    searchPixabayVideos: async (...ask) =>
      hasApiKey('pixabay') ? searchPixabayVideos(...ask) : { videos: [] },
    importStockAsset,
    async videoInfo(link) {
      const answer = await webSearch.videoInfo(link)
      return answer.success ? answer.info : null
    },
    async storyboard(link) {
      const answer = await webSearch.storyboard(link)
      return answer.success ? answer.board : null
    },
    async sheetTiles(sheet, board, cells) {
      // No fetcher, a refused fetch and an empty body all end as an empty list, so there is never
      // an empty blob to decode.
      const answer = await fetchBytes?.(sheet)
      if (!answer?.ok || answer.bytes.length === 0) return []
      return canvasTiles(new Blob([answer.bytes], { type: answer.contentType || 'image/jpeg' }), board, cells)
    },
    async subtitles(link) {
      const answer = await webSearch.subtitles(link)
      return answer.success ? answer.vtt : null
    },
    askText,
    askVision: askVision(fetchBytes),
    readPicture: (address) => readPicture(address, fetchBytes),
    contactSheet: canvasContactSheet,
    frameAt,
    signatureOf: frameSignature,
    signatures: stripSignatures,
    unloadModels: (models) => webSearch.unload([...models]),
    downloadSection: (link, section, signal) => loadLink(link, { section }, signal),
    downloadWhole: (link, limit, signal) => loadLink(link, limit, signal),
    cutSection,
    importFile,
    // The fetcher may be null here and is handed on as it is, as for readPicture above.
    downloadPicture: (projectPath, address) => downloadPicture(projectPath, address, fetchBytes),
    removeAsset: (projectPath, id) => assetAPI.remove(projectPath, id, true),
  }
}

let built: WebSearchDeps | null = null

/** What the clip search does outside, by the host; the same record for the life of the page. */
export function realWebSearchDeps(): WebSearchDeps {
  // The building waits for the first call instead of running at import, so this module asks for
  // the desktop bridge only once somebody wants the record.
  built ??= build()
  return built
}
