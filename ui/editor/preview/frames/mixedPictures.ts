import { hasTelevisionColours, pixelsOf } from './framePixels'
import type { ReadFrame } from './frameReader'

/** Closer to a frame than this, the frame itself is shown. */
export const SAME_FRAME = 0.01

/** A frame and the next one over it, in the colours of a player; null when the browser has to draw them. */
export async function mixedPictures({ frame, next, progress }: ReadFrame): Promise<ImageData | null> {
  if (hasTelevisionColours(frame)) return null
  const isMixed = next && progress >= SAME_FRAME
  const [one, other] = await Promise.all([pixelsOf(frame, null), isMixed ? pixelsOf(next, null) : null])
  if (!one || !isMixed) return one
  if (other?.data.length !== one.data.length) return null
  const [from, to] = [one.data, other.data]
  for (let i = 0; i < from.length; i++) from[i]! += (to[i]! - from[i]!) * progress
  return one
}
