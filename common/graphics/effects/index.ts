export * from './instances'
export * from './specs'
