import type { Point } from '@/common/project'
import { type Placed, seenAt } from '../../ownPicture'
import type { Pixels } from '../../types'

const STANDING: readonly string[] = ['text', 'shape']

/** Where the middle of a title or shape is seen; null for a whole picture. */
export const standOf = (image: Pixels, frame: Placed): Point | null =>
  frame.clip && STANDING.includes(frame.clip.type) ? seenAt(image, frame) : null

/** How far from a spot something is seen; a title that is typed has it from its first letter on. */
export function reachFrom({ width, data }: Pixels, { x, y }: Point): number {
  let reach = 1
  for (let i = 3, pixel = 0; i < data.length; i += 4, pixel++)
    if (data[i] !== 0)
      reach = Math.max(reach, Math.abs((pixel % width) - x), Math.abs(Math.floor(pixel / width) - y))
  return reach
}
