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

/** Refuses music that sounds alike from end to end, since nothing of it can be left out. */
export function fittingSections(sections: readonly Section[], duration: number, target: number): Section[] {
  const fitting = retimeSections(sections, duration, target)
  if (fitting.length === sections.length && Math.abs(duration - target) >= CLOSE)
    throw new Error(
      `Diese Musik hat keine Teile, die wegfallen können, um sie auf ${withComma(target, 1)} s zu bringen. Schneide sie am Ende ab, und blende sie aus.`,
    )
  return fitting
}
