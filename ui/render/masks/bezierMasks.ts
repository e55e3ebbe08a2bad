import { extentOf } from '@/common/basics'
import type { Size } from '@/common/geometry'
import type { BezierMask, MaskVertex, TimelineClip } from '@/common/project'
import { expandMaskVertices, featherAlong, featherOf, maskPathData, maskVerticesAtTime } from '../geometry'

export interface MaskLayer {
  path: string
  mode: NonNullable<BezierMask['mode']>
  /** 0 to 1. */
  opacity: number
  inverted: boolean
  /** Pixels; parts of the outline where it is softer in some places than in others. */
  softness: number | SoftStretch[]
}

/** How a mask joins those before it. */
export const MASK_OPERATIONS = {
  add: 'source-over',
  subtract: 'destination-out',
  intersect: 'destination-in',
  difference: 'xor',
} as const

/** A part of the outline that is softened by so many pixels. */
export interface SoftStretch {
  feather: number
  places: { x: number; y: number }[]
  reach: number
}

/** Masks that cut the clip itself: those that an effect is limited by only tell where that effect goes. */
export function cuttingMasks(clip: Pick<TimelineClip, 'bezierMasks' | 'effectInstances' | 'props'>) {
  const masks = clip.bezierMasks ?? (clip.props?.bezierMasks as BezierMask[] | undefined) ?? []
  const taken = new Set((clip.effectInstances ?? []).flatMap(({ maskIds }) => maskIds ?? []))
  return masks.filter(
    ({ id, vertices, isForEffects }) => !isForEffects && !taken.has(id) && vertices.length > 2,
  )
}

/** So many softnesses pass for one that changes evenly. */
const LEVELS = 3

/** Close enough that their circles make an even band. */
const PLACES = 96

/** Of a blur's deviation: farther away nothing is left of a soft edge. */
const SOFT_REACH = 2.5

/** Parts of a closed outline by how soft they are, the sharpest first. */
export function softStretches(vertices: readonly MaskVertex[], size: Size): SoftStretch[] {
  const places = featherAlong(vertices, size, PLACES)
  const [least, most] = extentOf(vertices.map(({ feather = 0 }) => feather))
  const step = (most - least) / (LEVELS - 1)
  const levelOf = (feather: number) => Math.round((feather - least) / step)
  const gap = Math.max(
    ...places.map(({ x, y }, i) => Math.hypot(x - places.at(i - 1)!.x, y - places.at(i - 1)!.y)),
  )
  return Array.from({ length: LEVELS }, (_, level) => {
    const feather = least + level * step
    return {
      feather,
      reach: Math.max(SOFT_REACH * feather, 4 * gap),
      places: places.filter((place) => levelOf(place.feather) === level),
    }
  })
}

/** What a clip's masks let through at one of its times, and the pixels by which all of them are softened as one. */
export function drawMasks(masks: readonly BezierMask[], size: Size, time: number) {
  if (!masks.length) return null
  const outlined = masks.map((mask) => ({ ...mask, vertices: [...maskVerticesAtTime(mask, time)] }))
  const feather = outlined.length > 1 ? featherOf(outlined) : null
  const layers = outlined.map((mask): MaskLayer => {
    const vertices = expandMaskVertices(mask.vertices, mask.expansion ?? 0, size)
    return {
      path: maskPathData(vertices, true, size),
      mode: mask.mode ?? 'add',
      opacity: Math.min(1, (mask.opacity ?? 100) / 100),
      inverted: Boolean(mask.inverted),
      softness: feather === null ? (featherOf([mask]) ?? softStretches(mask.vertices, size)) : 0,
    }
  })
  return { layers, feather: feather ?? 0 }
}
