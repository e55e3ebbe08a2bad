export { HueCurveEditor } from './curves/HueCurveEditor'
export { type CurveChannel, RgbCurvesEditor } from './curves/RgbCurvesEditor'
