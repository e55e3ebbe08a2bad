export {
  buildSpeedTimeMap,
  type SpeedTimeMap,
  sourceFractionAt,
  speedCurveOf,
  speedCurveValueAt,
  speedEffectCurve,
  speedTimeMapOf,
  timelineFractionAt,
} from './curve'
export * from './speed'
