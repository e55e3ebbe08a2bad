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

export interface AnimationPreset {
  id: string
  nameDe: string
  category: 'in' | 'out' | 'loop'
  tag?: string
  defaultDurationMs: number
  supportsIntensity: boolean
  /** The state at a progress from 0 to 1. */
  evaluate(progress: number, options?: AnimationOptions): AnimationState
}

export interface ComboPreset {
  id: string
  nameDe: string
  category: 'combo'
  tag?: string
  defaultDurationMs: number
  supportsIntensity: boolean
  inPresetId: string
  outPresetId: string
}
