export { canvasFromRecipe, frameRateOf } from './canvas'
export type * from './types'
