import { clamp, withComma } from '@/common/basics'
import type { Section } from './analyse'

/** So near to the wish is near enough, in seconds. */
const CLOSE = 0.5

/** The bar at which the music leaps over some, or back by some, and the one with which it goes on. */
interface Leap {
  leave: number
  enter: number
}

/** Best heard where parts begin, and in the middle of what stays: the music begins and ends as it does. */
function bestLeap(bars: number, by: number, parts: ReadonlySet<number>): Leap {
  const stay = Math.min(bars, bars + by)
  const worth = ({ leave, enter }: Leap) =>
    2 * Number(parts.has(enter)) +
    Number(parts.has(leave)) -
    (4 * Math.abs(Math.min(leave, enter) - stay / 2)) / stay
  const leaps = Array.from({ length: bars - 1 - Math.abs(by) }, (_, i): Leap => {
    const leave = i + 1 + Math.max(0, by)
    return { leave, enter: leave - by }
  })
  return leaps.reduce((best, leap) => (worth(leap) > worth(best) ? leap : best))
}

/** Music from its own bars that ends with the film, joined as seldom as possible; refuses what has no beat to leave anything out by. */
export function fittingSections(sections: readonly Section[], duration: number, target: number): Section[] {
  if (Math.abs(duration - target) < CLOSE) return [...sections]
  const starts = sections.flatMap(({ start, end, barCount = 0 }) =>
    Array.from({ length: barCount }, (_, i) => start + ((end - start) * i) / barCount),
  )
  const bars = starts.length
  const end = sections.at(-1)?.end ?? 0
  const parts = new Set(sections.map(({ start }) => starts.indexOf(start)))
  if (bars < 3)
    throw new Error(
      target < duration
        ? `Diese Musik hat keine Teile, die wegfallen können, um sie auf ${withComma(target, 1)} s zu bringen. Schneide sie am Ende ab, und blende sie aus.`
        : `Diese Musik hat keine Teile, die sich wiederholen lassen, um sie auf ${withComma(target, 1)} s zu bringen. Nimm ein längeres Stück.`,
    )
  const fitting: Section[] = []
  let start = starts[0]!
  let missing = Math.floor(((target + CLOSE - duration) * bars) / (end - start))
  while (missing !== 0) {
    const by = clamp(missing, 2 - bars, bars - 2)
    const { leave, enter } = bestLeap(bars, by, parts)
    fitting.push({ start, end: starts[leave]! })
    start = starts[enter]!
    missing = missing < 0 ? 0 : missing - by
  }
  return [...fitting, { start, end }]
}
