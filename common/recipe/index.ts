export { aspectRatioFor, canvasFromRecipe, frameRateOf } from './canvas'
export type * from './types'
