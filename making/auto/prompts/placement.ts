import {
  FACING_WORDS,
  type Faces,
  hasTravelVerb,
  placeAnchors,
  positionPhrase,
  type Shot,
  SIDE_WORDS,
  type Side,
} from '@/making/script'
import type { Seen } from './seen'
import { joinPresent } from './words'

const FACES_PHRASES: Readonly<Record<Faces, string>> = {
  ...FACING_WORDS,
  away: `${FACING_WORDS.away}, face not visible`,
}
const DEPTH_PHRASES = { nearer: 'nearer to the camera', further: 'further back' } as const
/** Near the middle where the film doesn't show the sides of its clips. */
const shown = (where: string, { kept }: Pick<Seen, 'kept'>) =>
  kept?.side === 'width' ? where.replace(/on the (left|right)/, 'just $1 of the middle') : where

/** Of the first, the second and the third person, when nothing is known. */
const PLACEMENT_SLOTS = ['left', 'right', 'centre'] as const

/** Where people and things are in the picture; plain as parts of a told sentence. */
export function placements(seen: Seen, isPlain = false): string[] {
  const { subjects, people, at } = seen
  const sideOf = (side: Side) => shown(SIDE_WORDS[side], seen)
  if (at.size === 0)
    return people.length < 2 || isPlain
      ? []
      : PLACEMENT_SLOTS.flatMap((side, index) =>
          people[index] ? `${people[index].name} ${sideOf(side)}` : [],
        )
  return subjects.flatMap((entity) => {
    const where = at.get(entity.id)
    if (!where) return []
    const { side, faces, depth } = where
    const verb = isPlain ? ' is' : ''
    return joinPresent([
      `${entity.name}${verb} ${sideOf(side)}`,
      faces && FACES_PHRASES[faces],
      depth && DEPTH_PHRASES[depth],
    ])
  })
}

const plainName = (text: string) => text.replace(/[_-]+/g, ' ').trim()
const sameName = (a: string, b: string) => plainName(a).toLowerCase() === plainName(b).toLowerCase()

/** Where a thing is, or what somebody looks from; where people are, their posture tells. */
export function positionLine({ shot, byId, place, lead }: Seen, isPlain = false): string {
  const text = shot.position.trim()
  const anchor = placeAnchors(place).find(({ name }) => sameName(name, text))
  const what = byId.get(text)?.name ?? anchor?.name ?? plainName(text)
  if (what && shot.viewpoint === 'pov') return `${isPlain ? 'Seen from' : 'SEEN FROM:'} ${what}`
  // Whatever goes there is elsewhere yet.
  if (!what || lead || hasTravelVerb(shot.subjectAction, 'en')) return ''
  return `${isPlain ? 'At' : 'POSITION:'} ${what}`
}

/** Only from there is all of a place seen, with its things as the plan has them. */
const seesPlace = ({ framing, viewpoint, angle }: Shot) =>
  framing === 'wide' && angle !== 'overhead' && viewpoint !== 'pov' && viewpoint !== 'over_shoulder'

export function whereThingsStand(seen: Seen): string[] {
  const { shot, subjects, people, place } = seen
  if (!seesPlace(shot)) return []
  const mirrored = shot.viewpoint === 'opposite'
  const items = new Map<string, string>()
  // Where a thing is that somebody handles, the action says.
  const things = people.length > 0 ? [] : subjects
  for (const { name, position } of [...things, ...placeAnchors(place)]) {
    const where = positionPhrase(position, { mirrored })
    if (name && where && !items.has(name)) items.set(name, `${name} ${shown(where, seen)}`)
  }
  // Pictures of a place are drawn with what is gone from it by now.
  return [...items.values(), ...(items.size > 0 && seen.changed ? ['but for what has changed since'] : [])]
}
