export { elapsedOf, runIdOfMessage } from './runId'
export type * from './types'
