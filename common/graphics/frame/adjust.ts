/*
 * Translates the effect settings of an adjustment layer from the composition it was made in to the
 * frame it is now drawn in. Lengths in pixels grow with the scale of the placement, while places
 * given as shares are led through its matrix. The specs of an effect decide which setting is
 * which; other settings pass unchanged into a copy.
 */
import type { Rect } from '@/common/geometry'
import type { Point } from '@/common/project'
import { findGraphicEffect } from '../effects/specs'
import { type Mat3, mat3TransformPoint } from '../evaluate/matrix'
import type { FrameLayer } from './types'

type Size = Pick<Rect, 'w' | 'h'>

type Effect = FrameLayer['effects'][number]

const isPoint = (value: unknown): value is Point =>
  typeof value === 'object' && value !== null && 'x' in value

/**
 * One factor for both directions, from the change in area: 200 by 50 percent gives 1.
 */
const scaleOf = (m: Mat3) => Math.sqrt(Math.abs(m[0] * m[4] - m[1] * m[3]))

function placed({ effectId, params, ...effect }: Effect, from: Size, to: Size, place: Mat3): Effect {
  const next: Record<string, unknown> = { ...params }
  const specs = findGraphicEffect(effectId)?.params ?? []
  /** A place given as a share of the picture. */
  const share = (x: number, y: number): Point => {
    // Share to pixels, through the matrix, and back to a share. From a width of 100 to one of 200
    // with a shift of 50, 0.25 becomes (25 + 50) / 200 = 0.375.
    const [px, py] = mat3TransformPoint(place, [x * from.w, y * from.h])
    return { x: px / to.w, y: py / to.h }
  }
  for (const { name, unit } of specs) {
    const value = params[name]
    if (unit === 'px' && typeof value === 'number') next[name] = value * scaleOf(place)
    else if (isPoint(value) && unit !== 'px') next[name] = { ...value, ...share(value.x, value.y) }
  }
  const isShare = (name: string) => specs.some((spec) => spec.name === name && spec.unit === '%')
  const { centerX, centerY } = params
  // Both halves are needed to map a point, so one number is enough to start and a missing half
  // counts as the middle, 50 percent.
  if (
    isShare('centerX') &&
    isShare('centerY') &&
    (typeof centerX === 'number' || typeof centerY === 'number')
  ) {
    const centre = share(Number(centerX ?? 50) / 100, Number(centerY ?? 50) / 100)
    next.centerX = centre.x * 100
    next.centerY = centre.y * 100
  }
  return { effectId, params: next, ...effect }
}

/** The effects of an adjustment layer that came out of a smaller composition, as the frame around it needs them. */
export function mapAdjustmentEffectParams({ effects, compSize, compPlace }: FrameLayer, frame: Size) {
  if (!compSize || !compPlace) return effects
  return effects.map((effect) => placed(effect, { w: compSize[0], h: compSize[1] }, frame, compPlace))
}
