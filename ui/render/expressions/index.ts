export * from './clip'
export {
  areExpressionsReady,
  checkCustomCode,
  ExpressionEngine,
  loadExpressions,
  onExpressionsReady,
  runCustomCode,
  tryCustomCode,
} from './engine'
export { expressionErrorOf, expressionErrorsFor, onExpressionErrors } from './errors'
export { limitPictures, withoutLimit } from './pictureTime'
export * from './presets'
export type * from './types'
