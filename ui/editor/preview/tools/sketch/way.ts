import type { Point } from '@/common/project'

/** Where the hand was, from the middle of the canvas. */
export interface Sample extends Point {
  /** Milliseconds of the page. */
  at: number
}

/** Milliseconds between the places of a hand that rests: the page tells only of one that moves. */
const STEP = 100
/** Pixels of the film to the next place; a busy page sees a hand that goes on in leaps. */
const CLOSE = 10

function restingUntil(place: Sample, next: Sample): Sample[] {
  if (Math.hypot(next.x - place.x, next.y - place.y) > CLOSE) return []
  const steps = Math.floor((next.at - place.at) / STEP)
  return Array.from({ length: steps }, (_, i) => ({ ...place, at: place.at + STEP * (i + 1) }))
}

/** The way of a hand with the seconds of the film, which ran from its first place until it was lifted. */
export function inFilmTime(hand: readonly Sample[], lifted: number, [from, to]: readonly [number, number]) {
  const [first, last] = [hand[0], hand.at(-1)]
  if (!first || !last || last.at === first.at) return []
  const seconds = (to - from) / (lifted - first.at)
  return hand
    .flatMap((place, i) => [place, ...restingUntil(place, hand[i + 1] ?? { ...place, at: lifted })])
    .map(({ at, x, y }) => ({ x, y, time: from + (at - first.at) * seconds }))
}
