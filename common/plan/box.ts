import { hundredths } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import { croppedPart, type Rect, type Size } from '@/common/geometry'
import { coveringZoom, newShapeOf } from '@/common/layout'
import { PIN_KEYS } from '@/common/motion'
import {
  type ClipProps,
  canvasOf,
  type EditorState,
  type MediaItem,
  mediumOf,
  type TimelineClip,
} from '@/common/project'
import { unreadable } from './unfit'
import { numberIn } from './values'

export type Box = Rect

/** What gives a clip another place than its position. */
const HOLDS = ['responsive', 'splitLayout', ...PIN_KEYS]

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

/** Whether a plan has put a clip into this part of the frame already. */
export function isInBox({ props }: Pick<TimelineClip, 'props'>, box: Box): boolean {
  const own = (props?.planBox ?? props?.clipRect) as Box | undefined
  return own !== undefined && (['x', 'y', 'w', 'h'] as const).every((side) => isSame(own[side], box[side]))
}

/** Every degree that a clip passes while it turns; after half a turn they repeat. */
function turnsOf({ props = {}, keyframes = {} }: LaidClip): number[] {
  const keyed = (keyframes.rotation ?? []).map(({ value }) => Number(value))
  if (keyed.length === 0) return [props.rotation ?? 0]
  const [from, to] = [Math.min(...keyed), Math.max(...keyed)]
  return [...keyed, ...Array.from({ length: Math.min(180, Math.floor(to - from)) }, (_, i) => from + i)]
}

type LaidClip = Pick<TimelineClip, 'props' | 'keyframes'>

/** Has what is seen of a picture cover its box from the middle, or lie whole in it, also while it turns. */
export function boxProps(
  state: Parameters<typeof canvasOf>[0],
  medium: MediaItem | undefined,
  box: Box,
  clip: LaidClip = {},
): ClipProps {
  const canvas = canvasOf(state)
  const size = newShapeOf(clip) ?? {
    width: medium?.width || canvas.width,
    height: medium?.height || canvas.height,
  }
  const isWhole = Boolean(medium?.sticker || medium?.fitContain || clip.props?.fitContain)
  const whole = Math.min(canvas.width / size.width, canvas.height / size.height)
  const place = { width: (canvas.width * box.w) / 100, height: (canvas.height * box.h) / 100 }
  const [seen, turns] = [croppedPart(size, clip.props ?? {}), turnsOf(clip)]
  const largest = (zoomAt: (turn: number) => number) => Math.max(...turns.map(zoomAt))
  const zoom = isWhole
    ? 1 / largest((turn) => coveringZoom(place, seen, turn))
    : largest((turn) => coveringZoom(seen, place, turn))
  const angle = (turns[0]! * Math.PI) / 180
  const [cos, sin] = [zoom * Math.cos(angle), zoom * Math.sin(angle)]
  return {
    // Rounded up: else a line of the ground shows at the edge.
    scale: Math.ceil((zoom / whole) * 10_000) / 100,
    posX: Math.round(((box.x + box.w / 2) / 100 - 0.5) * canvas.width - seen.x * cos + seen.y * sin),
    posY: Math.round(((box.y + box.h / 2) / 100 - 0.5) * canvas.height - seen.x * sin - seen.y * cos),
    // Nothing else tells later where a picture was that nothing is cut off.
    ...(isWhole ? { fitContain: true, planBox: box } : { clipRect: box }),
  }
}

/** Lays a clip into its box, whatever held or moved it before; a zoom goes on there. */
export function intoBox(state: EditorState, clip: TimelineClip, box: Box): EditorAction[] {
  const { id: clipId, props: old = {}, keyframes = {}, parentClipId } = clip
  const props = {
    ...boxProps(state, mediumOf(clip, state.media), box, clip),
    // Its size in the box is told from the whole picture.
    ...(old.fitMode === 'cover' && { fitMode: 'contain' }),
    ...Object.fromEntries(HOLDS.filter((key) => old[key] !== undefined).map((key) => [key, undefined])),
  }
  const sizes = (keyframes.scale ?? []).map(({ value }) => Number(value))
  // One that grows into the picture is as large as its box when it has grown.
  const grown = Math.min(100, Math.max(...sizes) / 2)
  const factor = Number(props.scale) / Math.min(...sizes.filter((size) => size > 0 && size >= grown))
  const zoom = keyframes.scale?.map((keyframe) => ({
    ...keyframe,
    value: hundredths(Number(keyframe.value) * factor),
  }))
  const moves = Object.fromEntries(['posX', 'posY', ...PIN_KEYS].map((property) => [property, []]))
  return [
    ...(parentClipId ? [actionWith('SET_PARENT_CLIP', { clipId, parentClipId: null })] : []),
    actionWith('UPDATE_CLIP_PROPS', { clipId, props }),
    ...Object.entries({ ...moves, scale: zoom ?? [] })
      .filter(([property]) => keyframes[property]?.length)
      .map(([property, list]) => actionWith('SET_KEYFRAMES', { clipId, property, keyframes: list })),
  ]
}
