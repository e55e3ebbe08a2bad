export { type RunOptions, runSteps } from './runSteps'
export { takeTurns } from './turns'
export type * from './types'
