export const TRANSITION_DIRECTIONS = ['left', 'right', 'up', 'down'] as const
export type TransitionDirection = (typeof TRANSITION_DIRECTIONS)[number]

export interface TransitionFlicker {
  color: string
  count: number
}

export interface TransitionParams {
  /** One to three. */
  colors: string[]
  direction: TransitionDirection
  intensity: number
  flicker: TransitionFlicker | null
}
