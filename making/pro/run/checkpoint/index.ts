export { checkpointHash, checkpointKey } from './key'
export { resumeNotice, resumePointOf } from './resume'
export { isThere, markCheckpointDone, readCheckpoint, validCheckpoint, writeCheckpoint } from './store'
export type * from './types'
