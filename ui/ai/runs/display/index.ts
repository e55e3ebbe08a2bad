export * from './pieces'
export { RunToastStack, runSnapshots } from './RunToastStack'
export * from './status'
export { useRoomTaken } from './useRoomTaken'
