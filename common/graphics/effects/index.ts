export * from './instances'
export * from './place'
export * from './reach'
export * from './specs'
