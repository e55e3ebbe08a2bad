export * from './clipRect'
export * from './margin'
export * from './responsive'
