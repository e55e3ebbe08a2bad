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
export { FORMULAS } from './formulas'
export type * from './types'
