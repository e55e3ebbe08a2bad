export * from './bounds'
export { hasTaper, taperedStrokeOutline } from './taper'
