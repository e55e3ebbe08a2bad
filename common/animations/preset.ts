import { bounceOut, type Curve, easeOut, elasticOut } from './curves'
import { type AnimationPreset, type AnimationState, NEUTRAL_STATE } from './types'

type Change = Partial<AnimationState>

/** A state at a share of its distance from rest; scales are factors and never turn negative. */
function partOf(change: Change, share: number): AnimationState {
  const state = { ...NEUTRAL_STATE }
  for (const [key, value] of Object.entries(change) as [keyof AnimationState, number][])
    state[key] = NEUTRAL_STATE[key] + (value - NEUTRAL_STATE[key]) * share
  return { ...state, scale: Math.max(0, state.scale), opacity: Math.min(1, Math.max(0, state.opacity)) }
}

const strength = (intensity = 100) => Math.max(0, intensity) / 100

/** All fade unless they say otherwise. That is no matter of strength: a weak animation still begins or ends unseen. */
function away(change: Change, share: number, unseen: number, intensity?: number): AnimationState {
  const { opacity = 0, ...motion } = change
  const state = partOf(motion, share * strength(intensity))
  return { ...state, opacity: Math.min(1, Math.max(0, 1 + (opacity - 1) * unseen)) }
}

interface Extra {
  tag?: string
  durationMs?: number
  curve?: Curve
  /** Added on the way, 0 at rest and soon 1: at the hidden end nobody would see it. */
  tremble?: (share: number, progress: number) => Change
}

/** Steps: what swings so fast would slide at one frame rate and stand still at another. */
export const jump = (progress: number, seed: number) => Math.sin(Math.floor(progress * 12) * seed)

export const shakeBy =
  (x: number, y: number, turn = 0) =>
  (share: number, progress: number): Change => ({
    translateX: jump(progress, 15.1) * x * share,
    translateY: jump(progress, 78.2) * y * share,
    rotation: jump(progress, 8.6) * turn * share,
  })

const add = (state: AnimationState, change: Change, force: number): AnimationState => ({
  translateX: state.translateX + (change.translateX ?? 0) * force,
  translateY: state.translateY + (change.translateY ?? 0) * force,
  rotation: state.rotation + (change.rotation ?? 0) * force,
  scale: state.scale * (1 + ((change.scale ?? 1) - 1) * force),
  opacity: state.opacity * (change.opacity ?? 1),
})

const passage = (
  category: 'in' | 'out',
  id: string,
  nameDe: string,
  hidden: Change,
  { tag, durationMs = 500, curve = easeOut, tremble }: Extra = {},
): AnimationPreset => ({
  id,
  nameDe,
  category,
  tag,
  defaultDurationMs: durationMs,
  supportsIntensity: Object.keys(hidden).some((key) => key !== 'opacity') || Boolean(tremble),
  evaluate(progress, options) {
    // Going out is coming in, played backwards.
    const arrived = category === 'in' ? progress : 1 - progress
    const left = (way: Curve) => (arrived <= 0 ? 1 : arrived >= 1 ? 0 : 1 - way(arrived))
    // What springs back doesn't fade again.
    const unseen = left(curve === bounceOut || curve === elasticOut ? easeOut : curve)
    const state = away(hidden, left(curve), unseen, options?.intensity)
    const trembling = Math.min(1, 3 * (1 - arrived))
    return tremble ? add(state, tremble(trembling, progress), strength(options?.intensity)) : state
  },
})

export const entrance = (id: string, nameDe: string, hidden: Change, extra?: Extra) =>
  passage('in', id, nameDe, hidden, extra)
export const exit = (id: string, nameDe: string, hidden: Change, extra?: Extra) =>
  passage('out', id, nameDe, hidden, extra)

/** Repeats; `motion` gets the phase 0 to 1 and the strength. */
export const loop = (
  id: string,
  nameDe: string,
  motion: (phase: number, force: number) => Change,
  defaultDurationMs = 1000,
): AnimationPreset => ({
  id,
  nameDe,
  category: 'loop',
  defaultDurationMs,
  supportsIntensity: true,
  evaluate: (progress, options) => ({
    ...NEUTRAL_STATE,
    ...motion(progress, strength(options?.intensity)),
  }),
})
