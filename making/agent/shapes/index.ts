export { LAYER_MOVES, normalizeShapeAnimations, type ShapeAnimation } from './animation'
export { buildAddShapeActions, type ShapeActions } from './build'
export { buildAnimateShapeActions, buildUpdateShapeActions, describeShapeClip } from './change'
export { clipColor, isOpaque, normalizeShapeColor, readPaint } from './color'
export { pathInBox } from './geometry'
export type { ShapeGradient } from './gradient'
export {
  areTogether,
  belowWords,
  coversCanvas,
  fillsPicture,
  groundIn,
  hiddenNotes,
  hidesAll,
  isCutOut,
  roomBetween,
} from './ground'
export { movesOfShape, restingAt, valuesOf } from './keyframes'
export { ROUNDNESS_NAMES, type ShapeSpec, validateShapeSpec, withLineColor } from './spec'
export * from './tables'
