export { type RunEnd, type RunOptions, runSteps } from './runSteps'
export type * from './types'
