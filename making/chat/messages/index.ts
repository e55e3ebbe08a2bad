export * from './refusals'
export * from './review'
export { elapsedOf, runIdOfMessage } from './runId'
export type * from './types'
