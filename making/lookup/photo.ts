/*
 * Turns a found photo into image data by trying its main address and then its fallback. The first
 * answer that looks like an image becomes the reference, and the result is null when neither
 * address gives one.
 */
import type { Picture } from '@/common/media'
import type { FoundPhoto } from './archive'
import { bytesToReference, type FetchBytes, looksLikeImage } from './fetch'

export interface LoadedPhoto extends Pick<FoundPhoto, 'url' | 'source' | 'credit'> {
  reference: Picture & Pick<FoundPhoto, 'url' | 'source' | 'credit'>
}

const TYPES = ['image/jpeg', 'image/png', 'image/webp']

/** The photo behind the first of its addresses that gives one. */
export async function loadPhoto(
  { url, fallbackUrl, source, credit, mimeType }: FoundPhoto,
  fetchBytes: FetchBytes,
): Promise<LoadedPhoto | null> {
  for (const address of [url, fallbackUrl]) {
    if (!address) continue
    const answer = await fetchBytes(address).catch(() => null)
    if (!answer || !looksLikeImage(answer)) continue
    const type = TYPES.find((one) => answer.contentType.includes(one)) ?? (mimeType || 'image/jpeg')
    const origin = { url: address, source, credit }
    // `origin` is spread last, so both levels carry the address that really answered, which may be
    // the fallback.
    return { ...origin, reference: { ...(await bytesToReference(answer.bytes, type)), ...origin } }
  }
  return null
}
