export { inferChatRun } from './infer'
export * from './plans'
export * from './records'
export type * from './types'
