export * from './clipRect'
export * from './responsive'
