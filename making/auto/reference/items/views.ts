/*
 * Matches things by the words of their names, and finds the moment at which one is seen best. The
 * confidence of a reading speaks for a moment, and a large face in the picture against it, since
 * it hides what is behind.
 */
import type { ReferenceStory } from '@/making/script'
import type { SeenThings } from './questions'

/**
 * Words of fewer than three letters or digits are ignored, such as "a" or "of".
 */
const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []

/** How much of the picture's height the largest face takes at a moment. */
export function faceShareAt({ shots }: Pick<ReferenceStory, 'shots'>, seconds: number): number {
  const shot = shots.find(({ start, end }) => seconds >= start && seconds <= end)
  if (!shot) return 0
  const distance = ({ t }: { t: number }) => Math.abs(t - seconds)
  const nearest = shot.frames?.reduce((best, frame) => (distance(frame) < distance(best) ? frame : best))
  // The frame nearest in time is more exact, but if it lists no faces, those of the whole shot
  // count.
  const faces = nearest && Object.keys(nearest.faces).length > 0 ? nearest.faces : shot.faces
  return Math.max(0, ...Object.values(faces ?? {}))
}

function hiddenBy(share: number): number {
  if (share >= 0.2) return 1
  return share >= 0.12 ? 0.4 : 0
}

/** The moment that shows a thing best; null when no picture does. */
export function bestItemView(
  { name, firstName = '' }: { name: string; firstName?: string },
  seen: readonly SeenThings[],
  story: Pick<ReferenceStory, 'shots'>,
): number | null {
  const words = new Set(wordsIn(`${name} ${firstName}`))
  let best: { t: number; score: number } | null = null
  for (const { t, items } of seen) {
    const scores = items.map((item) => {
      const shared = new Set(wordsIn(item.name).filter((word) => words.has(word))).size
      // A confidence of 0 counts as 0.5, so a match never looks like no match.
      return shared === 0 ? 0 : (item.confidence || 0.5) + 0.1 * shared
    })
    const most = Math.max(0, ...scores)
    if (most === 0) continue
    const score = most - hiddenBy(faceShareAt(story, t))
    // The first match is taken even with a score below zero, and on a tie the earlier moment
    // stays.
    if (!best || score > best.score) best = { t, score }
  }
  return best?.t ?? null
}

/** The thing whose name shares most words with a text. */
export function referenceItemNamed<Item extends { name: string }>(
  items: readonly Item[],
  text: string,
): Item | null {
  const words = new Set(wordsIn(text))
  let best: { item: Item; shared: number } | null = null
  for (const item of items) {
    const shared = new Set(wordsIn(item.name).filter((word) => words.has(word))).size
    if (shared > (best?.shared ?? 0)) best = { item, shared }
  }
  return best?.item ?? null
}
