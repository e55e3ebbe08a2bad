export * from './create'
export * from './remap'
export * from './stretch'
export * from './time'
