export * from './clip'
export {
  areExpressionsReady,
  ExpressionEngine,
  expressionErrorsFor,
  loadExpressions,
  onExpressionsReady,
  runCustomCode,
} from './engine'
export { FORMULAS } from './formulas'
export type * from './types'
