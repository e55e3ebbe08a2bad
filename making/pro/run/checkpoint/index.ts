export { checkpointHash, checkpointKey } from './key'
export { resumeNotice, resumePointOf } from './resume'
export { markCheckpointDone, readCheckpoint, validCheckpoint, writeCheckpoint } from './store'
export type * from './types'
