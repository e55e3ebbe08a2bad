export * from './clipsearch'
export * from './framing'
export * from './pictures'
