import type { Course } from '@/common/easing'

/**
 * Calls `visit` for all that was born at a rate and may still live at a time, the oldest first. Each keeps its number
 * and its time of birth, whatever becomes of the rate.
 */
export function eachBirth(
  rate: Course,
  longestLife: number,
  time: number,
  visit: (number: number, born: number) => void,
): void {
  let number = Math.max(0, Math.floor(rate.sum(0, Math.max(0, time - longestLife))))
  for (let born = rate.when(number); born <= time; born = rate.when(++number)) visit(number, born)
}
