export * from './follow'
export { smoothed } from './smooth'
export * from './steady'
export type * from './types'
