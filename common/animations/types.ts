/** What an animation does to a layer: moves in canvas pixels, degrees, factors. */
export interface AnimationState {
  translateX: number
  translateY: number
  scale: number
  rotation: number
  opacity: number
}

export const NEUTRAL_STATE: Readonly<AnimationState> = {
  translateX: 0,
  translateY: 0,
  scale: 1,
  rotation: 0,
  opacity: 1,
}

export interface AnimationOptions {
  durationMs?: number
  /** Percent. */
  intensity?: number
}

interface Preset {
  id: string
  nameDe: string
  tag?: string
  defaultDurationMs: number
  supportsIntensity: boolean
}

export interface AnimationPreset extends Preset {
  category: 'in' | 'out' | 'loop'
  /** The state at a progress from 0 to 1. */
  evaluate(progress: number, options?: AnimationOptions): AnimationState
}

export interface ComboPreset extends Preset {
  category: 'combo'
  inPresetId: string
  outPresetId: string
}
