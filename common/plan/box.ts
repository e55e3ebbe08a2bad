import { hundredths } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import {
  type ClipProps,
  canvasOf,
  type EditorState,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { unreadable } from './unfit'
import { numberIn } from './values'

type Size = { width: number; height: number }
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

const PERCENTS = /-?\d+(?:[.,]\d+)?(?=\s?%)/g
const NUMBERS = /-?\d+(?:\.\d+)?/g
/** In percent of the frame; less shows nothing. */
const SMALLEST = 1

/** Reads "0%,50%,100%,50%": x, y, width and height of the frame; also as shares of 1, or in pixels. */
export function boxIn(text: string, { width, height }: Size): Box {
  const percents = [...(text.match(PERCENTS) ?? [])].map(numberIn)
  const numbers = percents.length === 4 ? percents : [...(text.match(NUMBERS) ?? [])].map(Number)
  if (numbers.length !== 4) throw unreadable()
  const isShare = percents.length === 0 && numbers.every((number) => number <= 1)
  const isPixels = percents.length === 0 && (/\dpx/i.test(text) || numbers.some((number) => number > 100))
  const scale = (size: number) => (isShare ? 100 : isPixels ? 100 / size : 1)
  const [left, top, w, h] = numbers as [number, number, number, number]
  const [x, y] = [left * scale(width), top * scale(height)]
  const [right, bottom] = [x + w * scale(width), y + h * scale(height)].map((edge) => Math.min(100, edge))
  const box = {
    x: Math.max(0, x),
    y: Math.max(0, y),
    w: right! - Math.max(0, x),
    h: bottom! - Math.max(0, y),
  }
  if (!(box.w >= SMALLEST && box.h >= SMALLEST)) throw unreadable()
  return box
}

/** Boxes are written rounded. */
const EQUAL = 0.6
const isSame = (a: number, b: number) => Math.abs(a - b) <= EQUAL

/** Whether two boxes fill the frame together, one above or beside the other. */
export function arePartners(a: Box, b: Box): boolean {
  const both = (test: (box: Box) => boolean) => test(a) && test(b)
  const stacked = both(({ x, w }) => isSame(x, 0) && isSame(w, 100)) && isSame(a.h + b.h, 100)
  const abreast = both(({ y, h }) => isSame(y, 0) && isSame(h, 100)) && isSame(a.w + b.w, 100)
  return (
    (stacked && (isSame(a.y, b.y + b.h) || isSame(b.y, a.y + a.h))) ||
    (abreast && (isSame(a.x, b.x + b.w) || isSame(b.x, a.x + a.w)))
  )
}

/** Has a picture cover its box from the middle, or lie whole in it. */
export function boxProps(state: EditorState, medium: MediaItem | undefined, box: Box): ClipProps {
  const canvas = canvasOf(state)
  const size = { width: medium?.width || canvas.width, height: medium?.height || canvas.height }
  const isWhole = Boolean(medium?.sticker || medium?.fitContain)
  const whole = Math.min(canvas.width / size.width, canvas.height / size.height)
  const [across, down] = [
    (canvas.width * box.w) / 100 / size.width,
    (canvas.height * box.h) / 100 / size.height,
  ]
  const scale = (isWhole ? Math.min(across, down) : Math.max(across, down)) / whole
  return {
    // Rounded up: else a line of the ground shows at the edge.
    scale: Math.ceil(scale * 10_000) / 100,
    posX: Math.round(((box.x + box.w / 2) / 100 - 0.5) * canvas.width),
    posY: Math.round(((box.y + box.h / 2) / 100 - 0.5) * canvas.height),
    ...(isWhole ? { fitContain: true } : { clipRect: box }),
  }
}

/** Lays a clip into its box, whatever held or moved it before; a zoom goes on there. */
export function intoBox(
  state: EditorState,
  { id: clipId, props: old, keyframes = {} }: TimelineClip,
  medium: MediaItem | undefined,
  box: Box,
): EditorAction[] {
  const props = {
    ...boxProps(state, medium, box),
    // Its size in the box is told from the whole picture.
    ...(old?.fitMode === 'cover' && { fitMode: 'contain' }),
    ...(old?.responsive !== undefined && { responsive: undefined }),
  }
  const sizes = (keyframes.scale ?? []).map(({ value }) => Number(value)).filter((size) => size > 0)
  const factor = Number(props.scale) / Math.min(...sizes)
  const zoom = keyframes.scale?.map((keyframe) => ({
    ...keyframe,
    value: hundredths(Number(keyframe.value) * factor),
  }))
  return [
    actionWith('UPDATE_CLIP_PROPS', { clipId, props }),
    ...Object.entries({ posX: [], posY: [], scale: zoom ?? [] })
      .filter(([property]) => keyframes[property]?.length)
      .map(([property, list]) => actionWith('SET_KEYFRAMES', { clipId, property, keyframes: list })),
  ]
}
