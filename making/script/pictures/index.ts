export * from './prompt'
export * from './summary'
export * from './write'
