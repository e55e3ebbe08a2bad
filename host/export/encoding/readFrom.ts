/** More pictures than any encoder stores behind a keyframe that is shown after them. */
const EARLIER = 16

/**
 * Reads footage from one of its pictures on. HEVC that begins at a keyframe lacks the pictures that are shown just before
 * it: FFmpeg begins earlier, and the first of the filters takes away what comes too early.
 */
export function readFrom(place: number, fps: number): { seek: string[]; filters: string[] } {
  if (place <= 0) return { seek: [], filters: [] }
  // Between two pictures, so that rounding can't skip one.
  const begin = Math.max(0, place - EARLIER - 0.5)
  return {
    seek: begin > 0 ? ['-ss', `${begin / fps}`] : [],
    filters: [`trim=start=${(place - 0.5 - begin) / fps}`],
  }
}
