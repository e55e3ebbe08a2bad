import { clamp01 } from '@/common/basics'
import type { Transition } from '@/common/project'
import { frameIndexAt, type TransitionState } from '@/common/timeline'

/** What a transition needs to know of a clip at a time. */
export interface TransitionClip extends Partial<TransitionState> {
  id?: string
  layerKey?: string
  /** Holds for both sides where they have no progress of their own. */
  transitionProgress?: number
}

export interface TransitionPhase {
  transition: Transition | null
  side: 'in' | 'out'
  /** Progress of this side, 0 to 1. */
  tp: number
  /** Progress over both clips: 0.5 is the cut. */
  u: number
}

/** Frames a second at which shaking and flickering step. */
export const TRANSITION_BEAT_FPS = 30

/** The step that is reached after a time; rounding errors must not hold one for two pictures and leave out the next. */
export const beatAt = (seconds: number) => frameIndexAt(seconds, TRANSITION_BEAT_FPS)

function phaseOf(clip: TransitionClip, side: 'in' | 'out'): TransitionPhase {
  const own = side === 'in' ? clip.transitionInProgress : clip.transitionOutProgress
  const tp = clamp01(own ?? clip.transitionProgress ?? 0)
  const transition = (side === 'in' ? clip.transitionIn : clip.transitionOut) ?? null
  return { transition, side, tp, u: side === 'in' ? 0.5 + tp / 2 : tp / 2 }
}

/** Every running side. A short clip is inside both at once and has to show both, or it jumps. */
export const runningPhases = (clip: TransitionClip): TransitionPhase[] =>
  (['in', 'out'] as const).map((side) => phaseOf(clip, side)).filter(({ transition }) => transition)

/** 1 at the cut, 0 from a phase of 0.3 away from it. */
export const transitionPeak = (u: number) => Math.max(0, 1 - Math.abs(u - 0.5) / 0.3) ** 1.2
