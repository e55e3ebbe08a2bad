import type { Keyframe } from './keyframe'
import type { BezierMask } from './masks'

/** One effect on a clip; the order of a clip's list is the order of drawing. */
export interface EffectInstance {
  instanceId: string
  effectId: string
  name: string
  enabled: boolean
  params: Record<string, unknown>
  keyframes: Record<string, Keyframe<unknown>[]>
  order?: number
  /** Seconds that it had run before a cut; it goes on from there. */
  headStart?: number
  /** The medium whose picture asks for it; another one does without. */
  madeFor?: string
  /** The clip's masks that limit the effect; none for the whole picture. */
  maskIds?: string[]
}

/** The older effect record; read only when a clip has no `effectInstances` at all. */
export interface ClipEffect {
  id: string
  type: string
  name?: string
  enabled?: boolean
  parameters?: Record<string, unknown>
  [key: string]: unknown
}

export interface EffectPreset {
  id: string
  name: string
  effectInstances: EffectInstance[]
  /** Those that its effects are limited to. */
  bezierMasks?: BezierMask[]
  /** Size of the film that it was kept in. */
  frame?: { width: number; height: number }
}

/** One of the editor's own sounds, as loud as told. */
export interface TransitionSfx {
  id: string
  gainDb?: number
}

export interface Transition {
  type: string
  name?: string
  /** Seconds; readers take 0.5 when it is missing or 0. */
  duration?: number
  params?: Record<string, unknown>
  sfx?: TransitionSfx | null
  id?: string
  presetId?: string
}
