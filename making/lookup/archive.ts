import { type FetchBytes, fetchJson, withQuery } from './fetch'

/** A photo that a source offers. */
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

/** Encyclopedia and archive answer alike: records by the page's number, those that are missing last. */
export async function askArchive(
  fetchBytes: FetchBytes,
  api: string,
  query: Record<string, string | number>,
): Promise<ArchivePage[]> {
  const address = withQuery(api, { action: 'query', ...query, format: 'json' })
  const answer = await fetchJson<{ query?: { pages?: Record<string, ArchivePage> } }>(fetchBytes, address)
  // An object lists whole numbers first and in their order.
  return Object.values(answer?.query?.pages ?? {})
}
