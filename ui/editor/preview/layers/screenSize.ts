import type { Size } from '@/common/geometry'
import type { Point } from '@/common/project'
import type { ClipPicture } from '@/ui/render/effects'
import { sizeOfPicture } from './effectFrame'

/** Pixels of the screen for each of the box around a canvas, with all that shrinks or enlarges it there. */
export function screenScaleOf(surface: HTMLCanvasElement): number {
  const { offsetWidth, offsetHeight } = surface.parentElement!
  const { width, height } = surface.parentElement!.getBoundingClientRect()
  return ((width + height) / (offsetWidth + offsetHeight)) * devicePixelRatio || 1
}

/**
 * How much of a whole picture's size a canvas needs that is seen at this scale. The page takes the mean of four pixels
 * where it has to halve them; from more of them it would leave some out, and from fewer it blurs.
 */
export const sharpShare = (seen: number) => Math.min(1, 2 * seen)

/** Gives a canvas a size, which clears it, and takes time where it has that already. */
export function setSize(surface: HTMLCanvasElement, width: number, height: number, scale = 1) {
  const [wide, high] = [width * scale, height * scale].map((side) => Math.max(1, Math.round(side)))
  if (surface.width !== wide) surface.width = wide!
  if (surface.height !== high) surface.height = high!
}

/** Puts a picture, or a smaller copy of it, on a canvas. */
export function show(picture: ClipPicture, surface: HTMLCanvasElement, smaller = 1) {
  setSize(surface, ...sizeOfPicture(picture), smaller)
  const { width, height } = surface
  const context = surface.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.clearRect(0, 0, width, height)
  context.drawImage(picture, 0, 0, width, height)
}

/** Leaves nothing beside a part of a canvas, which is told in shares of it. */
export function keepWithin(surface: HTMLCanvasElement, part: Point & Size) {
  const { width, height } = surface
  const context = surface.getContext('2d')!
  context.globalCompositeOperation = 'destination-in'
  context.fillRect(part.x * width, part.y * height, part.width * width, part.height * height)
  context.globalCompositeOperation = 'source-over'
}

/** Where a title or shape lies within an element as large as the frame, in shares of that, with room for its shadow. */
export function seenBoxOf(frame: HTMLElement): (Point & Size) | undefined {
  const layer = frame.querySelector('[data-text-content]') ?? frame.firstElementChild
  const [outer, inner] = [frame, layer].map((element) => element?.getBoundingClientRect())
  if (!outer?.width || !inner?.width || !inner.height) return undefined
  const room = Math.min(inner.width, inner.height) / 8
  return {
    x: (inner.left - room - outer.left) / outer.width,
    y: (inner.top - room - outer.top) / outer.height,
    width: (inner.width + 2 * room) / outer.width,
    height: (inner.height + 2 * room) / outer.height,
  }
}
