export * from './bounds'
export { hasTaper, type LinePaint, taperedStrokeOutline, taperedWidth } from './taper'
