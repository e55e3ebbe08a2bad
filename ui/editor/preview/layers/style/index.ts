export * from './clip-layer-style'
export * from './expressions'
export * from './property'
