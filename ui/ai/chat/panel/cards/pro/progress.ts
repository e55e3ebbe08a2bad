import { clock } from '@/common/time'

/** The share that a step names in its own words, such as "Schnitt wird gerendert… 42 %". */
export function percentIn(statusText?: string | null): number | null {
  const found = /(\d+)\s*%/.exec(statusText ?? '')
  return found ? Number(found[1]) : null
}

/** Whole seconds since then; 0 when nobody knows. */
export const secondsSince = (start?: number): number =>
  start ? Math.max(0, Math.floor((Date.now() - start) / 1000)) : 0

/** What is left if it goes on like this; nothing while that would be a guess. */
export function remainingText(elapsed: number, percent: number | null): string {
  if (percent === null || percent < 3 || percent >= 100 || elapsed < 10) return ''
  return `noch ca. ${clock((elapsed * (100 - percent)) / percent)}`
}
