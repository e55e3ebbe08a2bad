import type { Entity } from '../records'
import { letterWords } from './motion'

const WHEREABOUTS =
  /\b(?:lies|lying|stands|hangs|rests|holds|holding|carries|takes|picks up|puts|(?:is|are) (?:(?:now|back|stuck|buried|hidden) )?(?:in|on|under|behind|beside|inside) (?:the|an?|his|her|their|\w+['’]s)|in (?:\w+ )?(?:hands?|pocket|mouth|paws?|bag))\b/i

/** What has become of a thing, wherever it is. */
const HARMED = /\b(?:broken|torn|burnt|burned|cracked|shattered|smashed|bent|pieces|shards|open|empty)\b/i

/** The things whose whereabouts a change tells, each called by its id in English. */
const movedIn = (change: string, things: readonly Entity[]) => {
  const words = letterWords(change)
  return WHEREABOUTS.test(change)
    ? things.filter(
        ({ kind, id }) => kind === 'object' && id.split('_').every((part) => words.includes(part)),
      )
    : []
}

/** What still holds after more has changed, here or elsewhere: a thing that was moved is no longer where it was. */
export const stillTrueAfter = (
  before: readonly string[],
  made: readonly string[],
  entities: readonly Entity[],
): string[] => {
  const moved = new Set(made.flatMap((change) => movedIn(change, entities)))
  return before.filter(
    (earlier) => HARMED.test(earlier) || !movedIn(earlier, entities).some((thing) => moved.has(thing)),
  )
}

/** What has changed so far, with more of it. */
export const lastingChanges = (
  before: readonly string[],
  made: readonly string[],
  entities: readonly Entity[],
): string[] =>
  made.reduce<string[]>(
    (lasting, change) => [...new Set([...stillTrueAfter(lasting, [change], entities), change])],
    [...before],
  )
