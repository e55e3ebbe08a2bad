export const TRANSITION_DIRECTIONS = ['left', 'right', 'up', 'down'] as const
export type TransitionDirection = (typeof TRANSITION_DIRECTIONS)[number]

export interface TransitionParams {
  /** One to three. */
  colors: string[]
  direction: TransitionDirection
  intensity: number
  flicker: { color: string; count: number } | null
}
