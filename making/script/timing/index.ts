export * from './durations'
export * from './pauses'
export * from './speech'
export * from './splitting'
export * from './timeline'

/** The script is rewritten when the recorded words miss the wanted length by more than this. */
export const SCRIPT_UNDER_TOLERANCE = 0.08
export const SCRIPT_OVER_TOLERANCE = 0.05
