import { isDashArrayJson } from '@/common/graphics'

/** A typed pattern in the form in which strokes store it; none when it isn't one. */
export function parseDashText(text: string): string | null {
  const numbers = text
    .split(/[\s,;]+/)
    .filter(Boolean)
    .map(Number)
  const stored = numbers.every(Number.isFinite) ? JSON.stringify(numbers) : null
  return stored !== null && isDashArrayJson(stored) ? stored : null
}
