export * from './metadata'
export * from './types'
