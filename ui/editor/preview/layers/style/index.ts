export * from './clipLayerStyle'
export * from './expressions'
export * from './pixels'
