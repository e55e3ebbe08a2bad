export * from './engine'
export * from './sample'
