import type { Size } from '@/common/geometry'
import type { BezierMask, MaskVertex, TimelineClip } from '@/common/project'
import {
  expandMaskVertices,
  featherAlong,
  hasVaryingFeather,
  maskPathData,
  maskVerticesAtTime,
} from '../geometry'

export interface MaskLayer {
  path: string
  mode: NonNullable<BezierMask['mode']>
  /** 0 to 1. */
  opacity: number
  inverted: boolean
}

/** A part of the outline that is softened by so many pixels. */
export interface SoftStretch {
  feather: number
  places: { x: number; y: number }[]
  reach: number
}

export interface MaskDrawing {
  layers: MaskLayer[]
  /** Pixels. */
  feather: number
  /** Where a single mask is softer in some places than in others. */
  stretches?: SoftStretch[]
}

/** Masks that cut the clip itself: those that an effect is limited by only tell where that effect goes. */
export function cuttingMasks(
  clip: Pick<TimelineClip, 'bezierMasks' | 'effectInstances' | 'props'>,
): BezierMask[] {
  const masks = clip.bezierMasks ?? (clip.props?.bezierMasks as BezierMask[] | undefined) ?? []
  const taken = new Set((clip.effectInstances ?? []).flatMap(({ maskIds }) => maskIds ?? []))
  return masks.filter(
    ({ id, vertices, isForEffects }) => !isForEffects && !taken.has(id) && vertices.length > 2,
  )
}

const MOST_LEVELS = 6

/** Parts of a closed outline by how soft they are, the sharpest first. */
export function softStretches(vertices: readonly MaskVertex[], size: Size): SoftStretch[] {
  const places = featherAlong(vertices, size, Math.max(4 * vertices.length, 32))
  const distinct = [...new Set(vertices.map(({ feather = 0 }) => Math.round(feather)))].sort((a, b) => a - b)
  const count = Math.min(MOST_LEVELS, distinct.length)
  const levels = Array.from(
    { length: count },
    (_, i) => distinct[Math.round((i * (distinct.length - 1)) / Math.max(1, count - 1))]!,
  )
  const span = (key: 'x' | 'y') =>
    Math.max(...places.map((at) => at[key])) - Math.min(...places.map((at) => at[key]))
  const reach = 0.35 * Math.max(span('x'), span('y'), 1)
  const nearest = (feather: number) =>
    levels.reduce((best, level) => (Math.abs(level - feather) < Math.abs(best - feather) ? level : best))
  return levels.map((feather) => ({
    feather,
    reach,
    places: places.filter((place) => nearest(place.feather) === feather),
  }))
}

/** What a clip's masks let through at one of its times. */
export function drawMasks(masks: readonly BezierMask[], size: Size, time: number): MaskDrawing | null {
  if (!masks.length) return null
  const outlines = masks.map((mask) => maskVerticesAtTime(mask, time))
  const layers = masks.map((mask, i): MaskLayer => {
    const vertices = expandMaskVertices(outlines[i]!, mask.expansion ?? 0, size)
    return {
      path: maskPathData(vertices, true, size),
      mode: mask.mode ?? 'add',
      opacity: Math.min(1, (mask.opacity ?? 100) / 100),
      inverted: Boolean(mask.inverted),
    }
  })
  const feather = Math.max(...masks.map((mask) => mask.feather ?? 0))
  return masks.length === 1 && hasVaryingFeather(outlines[0]!)
    ? { layers, feather, stretches: softStretches(outlines[0]!, size) }
    : { layers, feather }
}
