export * from './elements'
export * from './graph'
export * from './levels'
