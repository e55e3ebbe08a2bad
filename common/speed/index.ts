export { speedCurveOf, speedCurveValueAt, speedEffectCurve } from './curve'
export * from './playedPiece'
export * from './speed'
export * from './timeMap'
