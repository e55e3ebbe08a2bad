import { type Probed, pictureOf } from './probed'
import { traitsOf } from './traits'

/**
 * How much later than the file its pictures begin, if only because their coder needed a moment. Clips count from the first
 * one, and so does their sound.
 */
export function pictureDelay(probed: Probed): number {
  const picture = pictureOf(probed)
  if (!picture) return 0
  const start = Number(probed.format?.start_time) || 0
  // What a stream counts from is no delay.
  const own = `${(Number(picture.start_time) || 0) - start}`
  return traitsOf({ streams: [{ ...picture, start_time: own }] }).firstPicture ?? 0
}
