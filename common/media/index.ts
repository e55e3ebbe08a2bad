export * from './address'
export * from './metadata'
export * from './needsProxy'
export * from './types'
