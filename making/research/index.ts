export * from './framing'
export * from './pictures'
