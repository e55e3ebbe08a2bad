import { type Point, showsMedium } from '@/common/project'
import { newPixels } from './pixels'
import type { CpuEffect, EffectFrame, Pixels } from './types'

type Fineness = Pick<EffectFrame, 'scale' | 'finer'>

/** What effects get as their scale: their own distances are as long in 4K as in HD. */
export const ownScale = ({ scale, finer = 1 }: Fineness) => scale * finer

/** From what an effect got back to pixels of the film, in which places and hand-made ways are kept. */
export const filmScale = ({ scale, finer = 1 }: Fineness) => scale / finer

export type Placed = Pick<EffectFrame, 'clip' | 'scale' | 'finer' | 'placeOnClip'>

/** Where a place on a clip is seen, in pixels of the picture; both count from the clip's middle. */
export function seenAt(
  { width, height }: Pick<Pixels, 'width' | 'height'>,
  frame: Omit<Placed, 'clip'>,
  place: Point = { x: 0, y: 0 },
): Point {
  const { x, y } = frame.placeOnClip?.(place) ?? place
  const scale = filmScale(frame)
  return { x: width / 2 + scale * x, y: height / 2 + scale * y }
}

const STANDING: readonly string[] = ['text', 'shape', 'sticker']

const isStanding = ({ clip }: Pick<EffectFrame, 'clip'>) => Boolean(clip && STANDING.includes(clip.type))

/** Where the middle of a title or shape is seen; null for a whole picture. */
export const standOf = (image: Pixels, frame: Placed): Point | null =>
  isStanding(frame) ? seenAt(image, frame) : null

/** How far from a spot something is seen, or only along an axis; a title that is typed has it from its first letter on. */
export function reachFrom({ width, data }: Pixels, { x, y }: Point, axis?: 'x' | 'y'): number {
  let reach = 1
  for (let i = 3, pixel = 0; i < data.length; i += 4, pixel++) {
    if (data[i] === 0) continue
    if (axis !== 'y') reach = Math.max(reach, Math.abs((pixel % width) - x))
    if (axis !== 'x') reach = Math.max(reach, Math.abs(Math.floor(pixel / width) - y))
  }
  return reach
}

/** Copies what lies in both pictures; `left` and `top` are the second one's place on the first. */
function copyPart(from: Pixels, to: Pixels, left: number, top: number) {
  const [start, end] = [Math.max(0, left), Math.min(from.width, left + to.width)]
  if (start >= end) return
  for (let y = Math.max(0, top); y < Math.min(from.height, top + to.height); y++) {
    const row = from.data.subarray((y * from.width + start) * 4, (y * from.width + end) * 4)
    to.data.set(row, ((y - top) * to.width + start - left) * 4)
  }
}

const NEARLY = 0.01
/** Times the picture's own pixels: a composition that is zoomed far into would take all of the memory. */
const LARGEST = 9

/** For effects that go by a picture's edges: they get no more than what of it lies in the frame. */
export const onSeenPart =
  (effect: CpuEffect): CpuEffect =>
  (image, params, frame) => {
    const { width, height } = image
    const { x, y, ...size } = frame.inFrame ?? { x: 0, y: 0, width: 1, height: 1 }
    if (!frame.inFrame || size.width * size.height > LARGEST) return effect(image, params, frame)
    // With the pixels that it covers only a part of.
    const [left, top] = [x * width, y * height].map((edge) => Math.floor(edge + NEARLY)) as [number, number]
    const right = Math.ceil((x + size.width) * width - NEARLY)
    const bottom = Math.ceil((y + size.height) * height - NEARLY)
    const part = newPixels(Math.max(1, right - left), Math.max(1, bottom - top))
    copyPart(image, part, left, top)
    copyPart(effect(part, params, frame), image, -left, -top)
    return image
  }

/** For what bends a picture as a whole: of a small composition or graphic it gets that alone, as it does of a film. */
export const onOwnPicture = (effect: CpuEffect): CpuEffect => {
  const onPart = onSeenPart(effect)
  return (image, params, frame) =>
    (frame.clip && !showsMedium(frame.clip) ? onPart : effect)(image, params, frame)
}

/** The same, but a title or shape stays in the film's frame: what a wipe beside this goes over is only its letters. */
export const onOwnFrame = (effect: CpuEffect): CpuEffect => {
  const onOwn = onOwnPicture(effect)
  return (image, params, frame) => (isStanding(frame) ? effect : onOwn)(image, params, frame)
}
