export * from './answers'
export * from './folder'
export * from './record'
