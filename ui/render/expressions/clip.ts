import { mapValues, mayFail } from '@/common/basics'
import type { ClipExpression, Keyframe } from '@/common/project'
import { ExpressionEngine } from './engine'
import type { ExpressionContext, ExpressionParams } from './types'

/** Parameters as the engine takes them: projects keep custom code in either of two places. */
export function expressionParams(expression: ClipExpression & { customCode?: unknown }): ExpressionParams {
  const { customCode, params = {} } = expression
  return typeof customCode === 'string' && customCode ? { ...params, __customCode: customCode } : params
}

export const hasCustomCode = (expressions: Record<string, ClipExpression> | null | undefined) =>
  Object.values(expressions ?? {}).some((expression) => expression?.type === 'custom')

/** After a cut an expression goes on, so it sees the clip as it was, with times that count from where it began. */
function asWhole(context: ExpressionContext, headStart: number, duration: number): ExpressionContext {
  const { thisLayer, valueAtTime } = context
  const later = (list: readonly Keyframe[]) =>
    list.map((keyframe) => ({ ...keyframe, time: keyframe.time + headStart }))
  return Object.assign(Object.create(context), {
    thisLayer: thisLayer && {
      ...thisLayer,
      start: (thisLayer.start ?? 0) - headStart,
      duration,
      keyframes: thisLayer.keyframes && mapValues(thisLayer.keyframes, (list) => later(list)),
    },
    valueAtTime: valueAtTime && ((property: string, time: number) => valueAtTime(property, time - headStart)),
  })
}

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
    const { headStart = 0, length = duration + headStart, reach = 1, stands } = expression
    const seen = headStart || length !== duration ? asWhole(context, headStart, length) : context
    mayFail(`[Expressions] Evaluation of ${property} failed:`, () => {
      const offset = ExpressionEngine(
        expression.type,
        expressionParams(expression),
        (stands ? 0 : time) + headStart,
        baseOf(property) / reach,
        length,
        // Lists of layers are made only for code that reads them, which a copy would already do.
        Object.assign(Object.create(seen), { thisProperty: property }),
      )
      offsets[property] = offset * reach
    })
  }
  return offsets
}
