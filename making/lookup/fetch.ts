import { attempt, jsonOrNull } from '@/common/basics'
import { type Picture, pictureIn } from '@/common/media'

export type Fetched =
  { ok: true; bytes: Uint8Array<ArrayBuffer>; contentType: string } | { ok: false; error: string }

/** Loads what lies at a web address; it may also raise. */
export type FetchBytes = (address: string) => Promise<Fetched>

/** The host's, which knows no cross-origin limits; null in a plain browser. */
export function defaultFetchBytes(): FetchBytes | null {
  const api = globalThis.desktopApi?.download
  if (!api?.url) return null
  return async (address) => {
    const answer = await api.url(address, { acceptsPages: true, isFound: true })
    if (!answer.success) return { ok: false, error: answer.error || 'download failed' }
    const { data, contentType = '' } = answer
    return { ok: true, bytes: data as Uint8Array<ArrayBuffer>, contentType }
  }
}

const decoder = new TextDecoder('utf-8', { fatal: true })

export const textOf = (bytes: Uint8Array): string => attempt(() => decoder.decode(bytes), '')

/** Null for whatever is no JSON answer. */
export async function fetchJson<Answer>(fetchBytes: FetchBytes, address: string): Promise<Answer | null> {
  const answer = await fetchBytes(address)
  if (!answer.ok || answer.bytes.length === 0) return null
  return jsonOrNull<Answer>(textOf(answer.bytes))
}

export const withQuery = (address: string, query: Record<string, string | number>) =>
  `${address}?${new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)]))}`

const LEAST_PICTURE = 2048
const HEAD = 64

/** Whether an answer holds a picture: error pages come with every status and type. */
export function looksLikeImage(answer: Fetched): answer is Fetched & { ok: true } {
  if (!answer.ok || answer.bytes.length <= LEAST_PICTURE) return false
  return !new TextDecoder().decode(answer.bytes.subarray(0, HEAD)).trimStart().startsWith('<')
}

export const bytesToReference = (bytes: Uint8Array<ArrayBuffer>, type = 'image/jpeg'): Promise<Picture> =>
  pictureIn(new Blob([bytes], { type }))
