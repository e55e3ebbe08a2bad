export { inferChatRun, isMadeFilm } from './infer'
export * from './plans'
export * from './records'
export type * from './types'
