import type { ClipExpression } from '@/common/project'
import { ExpressionEngine } from './engine'
import type { ExpressionContext, ExpressionParams } from './types'

/** Parameters as the engine takes them: projects keep custom code in either of two places. */
export function expressionParams(expression: ClipExpression & { customCode?: unknown }): ExpressionParams {
  const { customCode, params = {} } = expression
  return typeof customCode === 'string' && customCode ? { ...params, __customCode: customCode } : params
}

export const hasCustomCode = (expressions: Record<string, ClipExpression> | null | undefined) =>
  Object.values(expressions ?? {}).some((expression) => expression?.type === 'custom')

/** What all expressions of a clip add to its properties at a time. One that fails costs only itself. */
export function expressionOffsets(
  expressions: Record<string, ClipExpression> | null | undefined,
  time: number,
  duration: number,
  baseOf: (property: string) => number,
  context: ExpressionContext,
): Record<string, number> {
  const offsets: Record<string, number> = {}
  for (const [property, expression] of Object.entries(expressions ?? {})) {
    if (!expression?.type) continue
    try {
      offsets[property] = ExpressionEngine(
        expression.type,
        expressionParams(expression),
        time + (expression.headStart ?? 0),
        baseOf(property),
        duration + (expression.headStart ?? 0),
        // Lists of layers are made only for code that reads them, which a copy would already do.
        Object.assign(Object.create(context), { thisProperty: property }),
      )
    } catch (error) {
      console.warn('[Expressions] Evaluation failed:', property, error)
    }
  }
  return offsets
}
