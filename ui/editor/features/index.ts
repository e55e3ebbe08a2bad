export { lazyPart } from './lazyPart'
export * from './registry'
export * from './types'
