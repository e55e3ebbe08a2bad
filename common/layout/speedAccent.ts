import { seededRandom } from '@/common/random'
import { speedCurveOf, speedCurveValueAt } from '@/common/speed'
import type { ActiveClip } from '@/common/timeline'
import { clipTimeOf } from './property'

interface SpeedAccent {
  x: number
  y: number
  rotation: number
  scale: number
  filter: string
  opacity(value: number): number
}

const REST: SpeedAccent = { x: 0, y: 0, rotation: 0, scale: 1, filter: '', opacity: (value) => value }

/** What an accent does at a strength; `way` is 1 while speeding up and -1 while slowing down. */
const ACCENTS: Readonly<
  Record<string, (force: number, way: number, random: () => number) => Partial<SpeedAccent>>
> = {
  'flash-zoom': (force) => ({
    scale: 1 + 0.25 * force,
    filter: `brightness(${1 + 3 * force})`,
    opacity: (value) => Math.max(0.1, value * (1 - 0.5 * force)),
  }),
  glitch: (force, _, random) => ({
    x: (random() < 0.5 ? -15 : 15) * force,
    y: (random() - 0.5) * 10 * force,
    rotation: (random() - 0.5) * 2 * force,
    filter: `hue-rotate(${120 * force}deg) saturate(${1 + 1.5 * force})`,
  }),
  whip: (force, way) => ({ x: 30 * way * force, rotation: 3 * way * force, filter: `blur(${6 * force}px)` }),
  shockwave: (force) => ({
    scale: 1 + 0.15 * force,
    filter: `contrast(${1 + 0.5 * force}) brightness(${1 + 0.3 * force}) hue-rotate(${30 * force}deg)`,
  }),
}

/** What one of the effects does to a picture, at a strength from 0 to 1. */
export const speedAccentAt = (
  effectId: string,
  force: number,
  way: 1 | -1,
  random: () => number,
): SpeedAccent => ({ ...REST, ...ACCENTS[effectId]?.(force, way, random) })

const AFTERGLOW_STEPS = 8

/** How far a clip's speed is from normal, 0 to 1; what it was lingers for a while. */
function stressOf({ speed, duration }: ActiveClip, time: number): { force: number; way: 1 | -1 } {
  const curve = speedCurveOf(speed)
  const rateAt = (at: number) =>
    curve && curve.points.length >= 2 ? speedCurveValueAt(curve, at / (duration || 10)) : (speed?.rate ?? 1)
  const lingers = (speed?.transition?.durationMs ?? 200) / 1000
  let strongest = { force: 0, way: 1 as 1 | -1 }
  for (let step = 0; step < AFTERGLOW_STEPS; step++) {
    const ago = (lingers * step) / AFTERGLOW_STEPS
    if (ago > time) break
    const rate = rateAt(time - ago)
    const force = Math.min(1, Math.abs(rate - 1) / 3) * (1 - step / AFTERGLOW_STEPS)
    if (force > strongest.force) strongest = { force, way: rate >= 1 ? 1 : -1 }
  }
  return strongest
}

/** How a clip stresses that its speed changes. The same frame always gives the same picture. */
export function speedAccent(clip: ActiveClip, fps: number): SpeedAccent {
  const { effectId = '', intensity = 50 } = clip.speed?.transition ?? {}
  if (!Object.hasOwn(ACCENTS, effectId)) return REST
  const time = clipTimeOf(clip)
  const { force, way } = stressOf(clip, time)
  const strength = force * (intensity / 100)
  if (strength <= 0.005) return REST
  return speedAccentAt(effectId, strength, way, seededRandom(Math.round(time * fps) + 1))
}
