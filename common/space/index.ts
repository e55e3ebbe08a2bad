export * from './matrices'
export * from './scene'
export * from './views'
