import { type ExpressionContext, runCustomCode, tryCustomCode } from '@/ui/render/expressions'

const SAMPLES = 50
const SAMPLE_VALUE = 50
/** Code that hangs would hang once for each sample. */
const BUDGET_MS = 60

/** The results of an expression over the clip's length, as far as there is time; where it fails, the value as it is. */
export function sampleExpression(code: string, duration: number, context: ExpressionContext): number[] {
  const until = performance.now() + BUDGET_MS
  const results: number[] = []
  while (results.length <= SAMPLES && performance.now() < until) {
    const time = (results.length / SAMPLES) * duration
    const result = runCustomCode(code, { params: {}, time, value: SAMPLE_VALUE, duration, context })
    results.push(typeof result === 'number' && Number.isFinite(result) ? result : SAMPLE_VALUE)
  }
  return results
}

/** What goes wrong at the clip's start, in the middle or at its end. */
export const failureOf = (code: string, duration: number, context: ExpressionContext): string | null =>
  [0, 0.5, 1]
    .map((share) =>
      tryCustomCode(code, { params: {}, time: share * duration, value: SAMPLE_VALUE, duration, context }),
    )
    .find(Boolean) ?? null

/** Points of a line that fills a box of 50 by 48, the larger value higher. */
export function curvePoints(values: readonly number[]): string {
  const [low, high] = [Math.min(...values), Math.max(...values)]
  return values.map((value, i) => `${i},${46 - ((value - low) / (high - low || 1)) * 44}`).join(' ')
}
