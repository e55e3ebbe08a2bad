import { clamp, hundredths } from '@/common/basics'
import type { Insets } from '@/common/geometry'
import { type ClipProps, clipIs, type Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import type { Handle } from './gestures'

export type CropHandle = Exclude<Handle, 'rotate'>

export const isCroppable = (clip: Pick<ActiveClip, 'type'>) => clipIs(clip, 'cropped')

/** Percent of the picture that stays in each direction. */
const SMALLEST = 1

/** The crop after a handle was moved by a share of the clip's box, in percent. */
export function croppedBy([top, right, bottom, left]: Insets, handle: CropHandle, way: Point): Insets {
  const side = (name: string, value: number, change: number, opposite: number) =>
    handle.includes(name) ? clamp(value + change, 0, 100 - opposite - SMALLEST) : value
  return [
    side('t', top, way.y, bottom),
    side('r', right, -way.x, left),
    side('b', bottom, -way.y, top),
    side('l', left, way.x, right),
  ]
}

export function cropProps(crop: Insets): ClipProps {
  const [cropTop, cropRight, cropBottom, cropLeft] = crop.map((side) => hundredths(side))
  return { cropTop, cropRight, cropBottom, cropLeft }
}
