/** More pictures than any encoder stores behind a keyframe that is shown after them. */
const EARLIER = 16

interface Seek {
  /** Stands before the input. */
  seek: string[]
  /** Come first, and take away what is read too early. */
  filters: string[]
}

/**
 * Reads footage from one of its pictures on. HEVC that begins at a keyframe lacks the pictures that are shown just before
 * it, and HDR footage is mostly that: FFmpeg begins earlier.
 */
export function seekPicture(place: number, fps: number, isHdr = false): Seek {
  if (place <= 0) return { seek: [], filters: [] }
  // Between two pictures, so that rounding can't skip one.
  const begin = Math.max(0, place - 0.5 - (isHdr ? EARLIER : 0))
  return {
    seek: begin > 0 ? ['-ss', `${begin / fps}`] : [],
    filters: isHdr ? [`trim=start=${(place - 0.5 - begin) / fps}`] : [],
  }
}
