import type { Point } from '@/common/project'
import type { EffectFrame, Pixels } from '../../types'

const STANDING: readonly string[] = ['text', 'shape']
const MIDDLE: Point = { x: 0, y: 0 }

/** Where the middle of a title or shape is seen, in pixels of the picture; null for a whole picture. */
export function standOf({ width, height }: Pixels, { clip, scale, placeOnClip }: Placed): Point | null {
  if (!clip || !STANDING.includes(clip.type)) return null
  const { x, y } = placeOnClip?.(MIDDLE) ?? MIDDLE
  return { x: width / 2 + scale * x, y: height / 2 + scale * y }
}

export type Placed = Pick<EffectFrame, 'clip' | 'scale' | 'placeOnClip'>

/** How far from a spot something is seen; a title that is typed has it from its first letter on. */
export function reachFrom({ width, data }: Pixels, { x, y }: Point): number {
  let reach = 1
  for (let i = 3, pixel = 0; i < data.length; i += 4, pixel++)
    if (data[i] !== 0)
      reach = Math.max(reach, Math.abs((pixel % width) - x), Math.abs(Math.floor(pixel / width) - y))
  return reach
}
