import { withComma } from '@/common/basics'
import type { Section } from './analyse'

/** So near to the wish is near enough, in seconds. */
const CLOSE = 0.5
const MOST_COPIES = 50

const lengthOf = ({ start, end }: Section) => end - start

function shorten(sections: readonly Section[], duration: number, target: number): Section[] {
  const inner = sections.slice(1, -1)
  const counts = new Map<string, number>()
  for (const { label } of inner) counts.set(label, (counts.get(label) ?? 0) + 1)
  const candidates = [...inner].sort(
    (one, other) => counts.get(other.label)! - counts.get(one.label)! || lengthOf(one) - lengthOf(other),
  )
  const dropped = new Set<Section>()
  let total = duration
  for (const section of candidates) {
    if (total <= target) break
    dropped.add(section)
    total -= lengthOf(section)
  }
  return sections.filter((section) => !dropped.has(section))
}

function lengthen(sections: readonly Section[], duration: number, target: number): Section[] {
  const inner = sections.slice(1, -1)
  const candidates = inner.length > 0 ? inner : sections.slice(0, 1)
  const list = [...sections]
  let total = duration
  for (let copies = 0; copies < MOST_COPIES && total < target; copies++) {
    const miss = (section: Section) => Math.abs(total + lengthOf(section) - target)
    const next = candidates.reduce((best, section) => (miss(section) < miss(best) ? section : best))
    const same = list.findIndex(({ label }) => label === next.label)
    list.splice(same >= 0 ? same + 1 : list.length - 1, 0, { ...next })
    total += lengthOf(next)
  }
  return list
}

/** Drops or repeats inner sections until the music is about as long as wished; its ends stay. */
export function retimeSections(sections: readonly Section[], duration: number, target: number): Section[] {
  if (sections.length === 0 || Math.abs(duration - target) < CLOSE) return [...sections]
  return target < duration ? shorten(sections, duration, target) : lengthen(sections, duration, target)
}

const lengthIn = (list: readonly Section[], duration: number) =>
  // What lies before the first beat and behind the last bar stays with the ends.
  list.reduce(
    (sum, section) => sum + lengthOf(section),
    (list[0]?.start ?? 0) + duration - (list.at(-1)?.end ?? 0),
  )

/** Leaves out or repeats bars within the longest parts until less than one is missing at the end. */
function fitBars(sections: readonly Section[], duration: number, target: number): Section[] {
  const list = sections.map((section) => ({ ...section, bars: section.barCount ?? 0 }))
  const bar = Math.max(...list.map((section) => (section.bars > 0 ? lengthOf(section) / section.bars : 0)))
  let missing = bar > 0 ? Math.floor((target + CLOSE - lengthIn(list, duration)) / bar) : 0
  while (missing !== 0) {
    const longest = list.reduce((one, other) => (other.bars > one.bars ? other : one))
    const { start, end, bars } = longest
    const isLast = longest === list.at(-1)
    // The music begins and ends as it does.
    const least = isLast && longest === list[0] ? 2 : 1
    const count = Math.min(Math.abs(missing), missing > 0 ? bars : bars - least)
    if (count < 1) break
    // Where the part goes on from its beginning once more, or from behind what is left out.
    const kept = missing > 0 ? count : Math.floor((bars - count + (isLast ? 0 : 1)) / 2)
    const next = missing > 0 ? start : start + (kept + count) * bar
    const parts = [
      { ...longest, end: start + kept * bar, bars: kept },
      { ...longest, start: next, end, bars: missing > 0 ? bars : bars - count - kept },
    ]
    list.splice(list.indexOf(longest), 1, ...parts.filter((part) => part.bars > 0))
    missing -= Math.sign(missing) * count
  }
  return list.map(({ bars, ...section }) => ({ ...section, ...(section.barCount && { barCount: bars }) }))
}

/** Music from its own parts that ends with the film; refuses what has no beat to leave anything out by. */
export function fittingSections(sections: readonly Section[], duration: number, target: number): Section[] {
  if (Math.abs(duration - target) < CLOSE) return [...sections]
  const fitting = fitBars(retimeSections(sections, duration, target), duration, target)
  if (Math.abs(lengthIn(fitting, duration) - duration) < CLOSE)
    throw new Error(
      `Diese Musik hat keine Teile, die wegfallen können, um sie auf ${withComma(target, 1)} s zu bringen. Schneide sie am Ende ab, und blende sie aus.`,
    )
  return fitting
}
