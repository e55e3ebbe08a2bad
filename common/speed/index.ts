export { speedCurveOf, speedCurveValueAt, speedEffectCurve } from './curve'
export * from './playedPiece'
export * from './speed'
export {
  buildSpeedTimeMap,
  curveWays,
  type SpeedTimeMap,
  sourceFractionAt,
  speedTimeMapOf,
  timelineFractionAt,
} from './timeMap'
