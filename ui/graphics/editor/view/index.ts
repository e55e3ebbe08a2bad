export * from './dock'
export * from './drag'
export * from './state'
