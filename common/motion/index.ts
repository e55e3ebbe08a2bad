export * from './follow'
export * from './steady'
export type * from './types'
