export * from './library'
export * from './place'
