export * from './catalogue'
export * from './layer'
export type * from './types'
