export * from './language'
export * from './lists'
export * from './read'
export * from './words'
