export * from './clip-layer-style'
export * from './property'
