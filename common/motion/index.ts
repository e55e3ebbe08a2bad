export * from './steady'
export type * from './types'
