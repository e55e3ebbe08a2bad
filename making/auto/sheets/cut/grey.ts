import { clamp01 } from '@/common/basics'
import type { Picture } from '@/common/media'
import { canDraw, decode, draw } from './canvas'

/** Somebody in a picture, as fractions of its sides. */
export type PersonBox = readonly [x0: number, y0: number, x1: number, y1: number]

const BESIDE = 0.9
const ABOVE = 0.4

/** A box is found around what is seen of somebody: hair, arms and legs go beyond it. */
export const widenedBox = ([x0, y0, x1, y1]: PersonBox): PersonBox => {
  const side = BESIDE * (x1 - x0)
  return [clamp01(x0 - side), clamp01(y0 - ABOVE * (y1 - y0)), clamp01(x1 + side), 1]
}

/** Paints people over, so that only their room is left; the same picture where there is nobody to hide. */
export async function greyOutPeople(picture: Picture, boxes: readonly PersonBox[]): Promise<Picture> {
  // Of films whose size nobody knows, boxes are in pixels.
  const people = boxes.filter((box) => box.length >= 4 && box.every((side) => side <= 1))
  const bitmap = people.length > 0 && picture.base64 && canDraw() ? await decode(picture) : null
  if (!bitmap) return picture
  const { width, height } = bitmap
  const painted = await draw(width, height, (context) => {
    context.drawImage(bitmap, 0, 0)
    context.fillStyle = '#808080'
    for (const [x0, y0, x1, y1] of people.map(widenedBox))
      context.fillRect(x0 * width, y0 * height, (x1 - x0) * width, (y1 - y0) * height)
  })
  bitmap.close()
  return painted
}
