/*
 * Queries a MediaWiki-style API and turns its answer into plain lists. askArchive sends the query
 * and answers the page records, and picturesAmong makes picture entries out of those that describe
 * an image file. Nearly everything in a record is optional, so missing parts are met with
 * defaults.
 */
import { type FetchBytes, fetchJson, withQuery } from './fetch'
import { withoutFile } from './names'

export interface FoundPhoto {
  url: string
  /** Tried when the first address gives nothing. */
  fallbackUrl: string | null
  source: string
  credit: string
  mimeType: string
}

export interface FileInfo {
  url?: string
  thumburl?: string
  descriptionurl?: string
  mime?: string
  width?: number
  height?: number
  extmetadata?: { Artist?: { value?: string } }
}

export interface ArchivePage {
  pageid?: number
  title?: string
  missing?: unknown
  index?: number
  extract?: string
  pageprops?: { disambiguation?: unknown }
  original?: { source?: string }
  imageinfo?: FileInfo[]
}

/** Records by the page's number, those that are missing last. */
export interface ArchiveAnswer {
  query?: { pages?: Record<string, ArchivePage> }
}

/** Encyclopedia and archive answer alike. */
export async function askArchive(
  fetchBytes: FetchBytes,
  api: string,
  query: Record<string, string | number>,
): Promise<ArchivePage[]> {
  // The caller's query may replace the action but not the format, which stands after it.
  const address = withQuery(api, { action: 'query', ...query, format: 'json' })
  // No answer, or one without pages, gives an empty list. Keys '736', '-1' and '12' come out as
  // 12, 736, -1.
  const answer = await fetchJson<ArchiveAnswer>(fetchBytes, address)
  // An object lists whole numbers first and in their order.
  return Object.values(answer?.query?.pages ?? {})
}

export interface ArchivePicture {
  title: string
  url: string
  thumbnail: string
  page: string
  width: number | null
  height: number | null
  mime?: string
  tags?: string
  credit: string
}

export const picturesAmong = (files: readonly ArchivePage[], source: string): ArchivePicture[] =>
  files.flatMap(({ title = '', imageinfo }) => {
    const { url, thumburl, descriptionurl, mime = '', width = null, height = null } = imageinfo?.[0] ?? {}
    // Without an address or with a missing type the file is dropped, as are sounds, videos and
    // documents.
    if (!url || !mime.startsWith('image/')) return []
    const file = withoutFile(title)
    // The full address stands in for a missing thumbnail or description page.
    return {
      title: file,
      url,
      thumbnail: thumburl ?? url,
      page: descriptionurl ?? url,
      width,
      height,
      mime,
      credit: `${source} — ${file}`,
    }
  })
