export * from './clip'
export {
  areExpressionsReady,
  checkCustomCode,
  ExpressionEngine,
  expressionErrorsFor,
  loadExpressions,
  onExpressionsReady,
  runCustomCode,
} from './engine'
export * from './presets'
export type * from './types'
