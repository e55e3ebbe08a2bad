export * from './matrices'
export * from './scene'
