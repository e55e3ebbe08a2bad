import type { Entity } from '../records'
import { letterWords } from './motion'

const WHEREABOUTS =
  /\b(?:lies|lying|stands|hangs|rests|holds|holding|carries|in (?:\w+ )?(?:hands?|pocket|mouth|paws?|bag))\b/i

/** The things whose whereabouts a change tells, each called by its id in English. */
const movedIn = (change: string, things: readonly Entity[]) => {
  const words = letterWords(change)
  return WHEREABOUTS.test(change)
    ? things.filter(
        ({ kind, id }) => kind === 'object' && id.split('_').every((part) => words.includes(part)),
      )
    : []
}

/** What has changed so far, with more of it: a thing that is elsewhere by now is no longer where it was. */
export function lastingChanges(
  before: readonly string[],
  made: readonly string[],
  entities: readonly Entity[],
): string[] {
  return made.reduce<string[]>(
    (lasting, change) => {
      const moved = movedIn(change, entities)
      const isPast = (earlier: string) => movedIn(earlier, entities).some((thing) => moved.includes(thing))
      return [...new Set([...lasting.filter((earlier) => !isPast(earlier)), change])]
    },
    [...before],
  )
}
