import type { Entity } from '@/making/script'
import { returnToPlacePhrase } from './carryOver'
import { doneIn, type Seen } from './seen'
import { objectsInShot } from './things'

const EXTRA_PERSON_NEGATIVES =
  'extra person, bystander, onlooker, crowd, a second copy of the same person, twin'
export const LISTENER_NEGATIVES = "both talking, the listener's lips moving, the wrong person speaking"
export const SILENT_NEGATIVES = 'silent, mute, closed mouth while speaking, voice-over'
export const CUT_NEGATIVES =
  'cut, scene change, jump cut, fade to black, title card, new character, different face'
const WALK_NEGATIVES =
  'walking on the spot, moonwalking, treadmill, the ground sliding against the steps, walking toward the camera while the ground moves away, walking on water, floating above the ground, passing through a tree or a wall'
const OBJECT_NEGATIVES =
  'duplicated object, multiplied objects, extra copies, object changes shape or count, object appears or vanishes'
const OTHER_ROOM_NEGATIVES = 'different room, changed furniture, new person, different face'

const longWords = (text: string) =>
  (text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => word.length > 3)

/** What must not be shown with somebody, unless the action speaks of it. */
export function unmentionedNevers({ never }: Pick<Entity, 'never'>, text: string): string[] {
  const told = new Set(longWords(text))
  return never.filter((item) => !longWords(item).some((word) => told.has(word)))
}

/** What the film, and everybody in the shot, never shows. */
export const ownNegatives = ({ storyboard, entities, shot }: Seen): string[] => [
  storyboard.styleBible.negative,
  ...entities.map((entity) => unmentionedNevers(entity, doneIn(shot)).join(', ')),
]

export const extraPersonNegatives = ({ subjects }: Seen): string =>
  subjects.filter(({ kind }) => kind === 'character').length > 1
    ? EXTRA_PERSON_NEGATIVES
    : `second person, ${EXTRA_PERSON_NEGATIVES}`

export const walkNegatives = ({ shot: { travel } }: Seen): string =>
  travel === 'away' || travel === 'toward' ? WALK_NEGATIVES : ''
export const returnNegatives = ({ shot }: Seen): string =>
  returnToPlacePhrase(shot) ? OTHER_ROOM_NEGATIVES : ''
export const objectNegatives = (seen: Seen): string =>
  objectsInShot(seen).length > 0 ? OBJECT_NEGATIVES : ''
