export * from './image'
export * from './pixel'
