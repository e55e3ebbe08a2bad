import { isSameSize, type Size, shorterSide } from '@/common/geometry'
import { clipAtTime, pictureInClip, steadyingOf, throughMatrix } from '@/common/layout'
import { withoutStraights } from '@/common/motion'
import {
  type BezierMask,
  canvasOf,
  type EditorState,
  type MaskVertex,
  type MediaItem,
  mediumOf,
  type QualitySettings,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { IDENTITY } from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import { mapFilms, mapKeeping, mapList } from './find'
import { IN_PIXELS, isFittedAnew } from './heldOnFilm'
import { showsOther } from './onItsSide'

/** For what is as large in every frame. */
const pixelOf = ({ width, height }: Size): Place => ({
  width: 1 / width,
  height: 1 / height,
  left: 0.5,
  top: 0.5,
  zoom: 1,
})

/** For what fills each frame: a soft edge is counted in pixels. */
const wholeOf = (frame: Size): Place => ({ width: 1, height: 1, left: 0, top: 0, zoom: shorterSide(frame) })

/** Where a clip's picture lies in its frame at a time of the clip, in shares of the frame, and how large it is drawn. */
function placeOf(clip: TimelineClip, mediaItem: MediaItem & Size, frame: Size, time: number) {
  const alone = { ...clip, mediaItem } as ActiveClip
  const matrix = pictureInClip(clipAtTime(alone, clip.start + time), frame)?.matrix ?? IDENTITY
  const middle = throughMatrix(matrix, { x: 0.5, y: 0.5 })
  const wide = Math.hypot(matrix[0]!, matrix[1]!)
  const high = (wide * mediaItem.height) / mediaItem.width
  const [width, height] = [wide / frame.width, high / frame.height]
  return {
    width,
    height,
    left: 0.5 + middle.x / frame.width - width / 2,
    top: 0.5 + middle.y / frame.height - height / 2,
    zoom: Math.min(wide, high),
  }
}

type Place = ReturnType<typeof placeOf>

/** From one place to another. */
type Way = readonly [from: Place, to: Place]

/** Whether a clip's picture moves in its frame, with what is followed there. */
function isPanned({ props }: TimelineClip): boolean {
  const {
    enabled,
    focusPoint,
    focusPath = [],
  } = (props?.quality as QualitySettings | undefined)?.autoReframe ?? {}
  return Boolean(enabled && focusPoint !== 'center' && focusPath.length > 1)
}

/** Canvas widths that nobody sees. */
const UNSEEN = 0.001

/** Seconds of a clip at which the way of a picture turns that moves; none where it doesn't. */
function turnsOf(wayAt: (time: number) => Way, duration: number, fps: number): number[] {
  const ways = Array.from({ length: Math.max(1, Math.round(duration * fps)) }, (_, i) => wayAt(i / fps))
  const turns = (['left', 'top'] as const).flatMap((side) => {
    const size = side === 'left' ? 'width' : 'height'
    const way = ways.map(([from, to], i) => ({
      time: i / fps,
      value: to[side] - (from[side] * to[size]) / from[size],
    }))
    const isMoving = way.some(({ value }) => Math.abs(value - way[0]!.value) > UNSEEN)
    return isMoving ? withoutStraights(way, UNSEEN) : []
  })
  return [...new Set(turns.map(({ time }) => time))].toSorted((a, b) => a - b)
}

function movedVertex(vertex: MaskVertex, [from, to]: Way): MaskVertex {
  const [wide, high, zoom] = [to.width / from.width, to.height / from.height, to.zoom / from.zoom]
  const part = (value: number | undefined, factor: number) => value && value * factor
  return {
    ...vertex,
    x: 100 * to.left + (vertex.x - 100 * from.left) * wide,
    y: 100 * to.top + (vertex.y - 100 * from.top) * high,
    ...(vertex.inX !== undefined && { inX: part(vertex.inX, wide), inY: part(vertex.inY, high) }),
    ...(vertex.outX !== undefined && { outX: part(vertex.outX, wide), outY: part(vertex.outY, high) }),
    ...(vertex.feather !== undefined && { feather: part(vertex.feather, zoom) }),
  }
}

interface Ways {
  /** Masks that stand still do so on a picture that is steadied, too. */
  still(time: number): Way
  /** Others follow something in the picture. */
  led(time: number): Way
  /** Of a picture that moves, with which a mask that stood still moves from now on. */
  turns: readonly number[]
}

function movedMask(mask: BezierMask, { still, led, turns }: Ways): BezierMask {
  const [from, to] = still(0)
  const zoom = to.zoom / from.zoom
  const path = mask.keyframes?.vertices
  const keys = path?.length ? path : turns.map((time) => ({ time, vertices: mask.vertices }))
  return {
    ...mask,
    vertices: mask.vertices.map((vertex) => movedVertex(vertex, [from, to])),
    ...(mask.feather && { feather: mask.feather * zoom }),
    ...(mask.expansion && { expansion: mask.expansion * zoom }),
    ...(keys.length > 0 && {
      keyframes: {
        ...mask.keyframes,
        vertices: keys.map((key) => {
          const way = (path?.length ? led : still)(key.time)
          return { ...key, vertices: key.vertices.map((vertex) => movedVertex(vertex, way)) }
        }),
      },
    }),
  }
}

/** A ready-made mask: its place counts in halves of the frame, its size in shares of the shorter side. */
interface ShapeMask {
  presetId?: string | null
  feather?: number
  transform?: { x?: number; y?: number; scale?: number }
}

const shapeMaskOf = ({ props }: TimelineClip) => props?.mask as ShapeMask | undefined

/** This one lies along the edges of the frame, whatever that shows. */
const OF_FRAME = 'rect-soft'

function withMovedShape(clip: TimelineClip, from: Place, to: Place, shorter: number): TimelineClip {
  const mask = shapeMaskOf(clip)!
  const { x = 0, y = 0, scale = 1 } = mask.transform ?? {}
  const larger = (to.zoom / from.zoom) * shorter
  const moved = {
    maskX: (value: number) => 2 * (to.left + ((value + 1) / 2 - from.left) * (to.width / from.width)) - 1,
    maskY: (value: number) => 2 * (to.top + ((value + 1) / 2 - from.top) * (to.height / from.height)) - 1,
    maskScale: (value: number) => value * larger,
    maskFeather: (value: number) => value * larger,
  }
  const keyframes = Object.entries(moved).flatMap(([key, move]) => {
    const list = clip.keyframes?.[key]
    return list ? [[key, list.map((entry) => ({ ...entry, value: move(Number(entry.value)) }))]] : []
  })
  const transform = { ...mask.transform, x: moved.maskX(x), y: moved.maskY(y), scale: moved.maskScale(scale) }
  return {
    ...clip,
    props: {
      ...clip.props,
      mask: { ...mask, transform, ...(mask.feather && { feather: moved.maskFeather(mask.feather) }) },
    },
    ...(keyframes.length > 0 && { keyframes: { ...clip.keyframes, ...Object.fromEntries(keyframes) } }),
  }
}

function sizedMediumOf(clip: TimelineClip, { media }: EditorState) {
  const medium = mediumOf(clip, media)
  return medium?.width && medium.height ? (medium as MediaItem & Size) : undefined
}

/** A clip with the ready-made mask of another one, as round on an upright picture as on a wide one. */
export function withShapeMaskOf(to: TimelineClip, from: TimelineClip, state: EditorState, before = state) {
  const mask = shapeMaskOf(from)
  const masked = { ...to, props: { ...to.props, mask } }
  const [last, item] = [sizedMediumOf(from, before), sizedMediumOf(to, state)]
  if (!mask || mask.presetId === OF_FRAME || !last || !item) return masked
  const frame = canvasOf(state)
  const [there, here] = [placeOf(from, last, frame, 0), placeOf(to, item, frame, 0)]
  const fills = Math.max(there.width, there.height, here.width, here.height) > 1.001
  // Of one that fills the frame, as much is seen as before.
  return fills ? masked : withMovedShape(masked, there, here, 1)
}

type Tracks = readonly TimelineTrack[]

const masked = (tracks: Tracks) =>
  tracks.flatMap(({ clips }) => clips.filter((clip) => clip.bezierMasks?.length || shapeMaskOf(clip)))

/** Masks lie on a clip's frame and mean something in its picture: where that is fitted anew they go with it. */
export function masksWithPicture(before: EditorState, after: EditorState): EditorState {
  const [old, frame] = [canvasOf(before), canvasOf(after)]
  const isSameFrame = isSameSize(old, frame)
  return mapFilms(before, after, (tracksBefore, tracksAfter) => {
    const known = new Set(isSameFrame ? tracksBefore : [])
    if (!masked(tracksAfter.filter((track) => !known.has(track))).length) return tracksAfter
    const clipsBefore = new Map(masked(tracksBefore).map((clip) => [clip.id, clip]))
    const moved = (clip: TimelineClip): TimelineClip => {
      const own = clipsBefore.get(clip.id)
      const isSameMask =
        own?.bezierMasks === clip.bezierMasks && own && shapeMaskOf(own) === shapeMaskOf(clip)
      if (!isSameMask) return clip
      if (showsOther([own, before], [clip, after]))
        return shapeMaskOf(own) ? withShapeMaskOf(clip, own, after, before) : clip
      if (isSameFrame && !isFittedAnew(own, clip)) return clip
      const item = sizedMediumOf(clip, after)
      const placeIn = IN_PIXELS.includes(clip.type) ? pixelOf : wholeOf
      const between = (one: TimelineClip, other: TimelineClip) => (time: number) =>
        item
          ? ([placeOf(one, item, old, time), placeOf(other, item, frame, time)] as const)
          : ([placeIn(old), placeIn(frame)] as const)
      const shaky = { stabilization: undefined }
      const still = between({ ...own, ...shaky }, { ...clip, ...shaky })
      const [from, to] = still(0)
      const isKept = (key: string) => Math.abs(from[key as keyof Place] - to[key as keyof Place]) < 1e-6
      const turns = isPanned(own) || isPanned(clip) ? turnsOf(still, clip.duration, after.fps) : []
      const isSteady = steadyingOf(own) === steadyingOf(clip)
      if (isSteady && !turns.length && Object.keys(from).every(isKept)) return clip
      const shape = shapeMaskOf(clip)
      const shorter = shorterSide(old) / shorterSide(frame)
      const next = shape && shape.presetId !== OF_FRAME ? withMovedShape(clip, from, to, shorter) : clip
      const ways = { still, led: between(own, clip), turns }
      const masks = clip.bezierMasks?.map((mask) => movedMask(mask, ways))
      return masks ? { ...next, bezierMasks: masks } : next
    }
    return mapKeeping(tracksAfter, (track) => (known.has(track) ? track : mapList(track, 'clips', moved)))
  })
}
