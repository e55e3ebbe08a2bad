import { mapValues, recordIn, textIn, without } from '@/common/basics'
import { type Entity, mirrored, type Shot, type ShotState, type Storyboard } from '@/making/script'
import { asLeft, placeAfter } from '../bodies/place'
import { normaliseBodyState } from '../bodies/posture'
import { readShot } from '../prompts/seen'
import { joinPresent } from '../prompts/words'
import type { AskJson } from '../transport'

const SIDES = ['left', 'centre', 'right'] as const

const SYSTEM =
  'One clip of a film is made again, as its user wants it. You say what is no longer true of how it begins. Answer as strict JSON only.'

const looksOf = ({ descriptor, byNow }: Entity) => joinPresent([descriptor, byNow], '; ')

/** How the place, and everybody and everything in a shot, look and are before anything happens. */
export function beginningOf(shot: Shot, storyboard: Storyboard) {
  const { subjects, inPart, place, changed } = readShot(shot, storyboard)
  const told = [...subjects, ...inPart].map((one) => {
    const { posture, doing = posture, near, holding } = shot.state?.start[one.id] ?? {}
    const { side } = shot.continuity.sides?.[one.id] ?? {}
    return [one.id, { looks: looksOf(one), wears: one.wardrobe, side, posture: doing, near, holding }]
  })
  const there = { looks: place ? looksOf(place) : '', changed: changed ? changed.split('; ') : [] }
  return { ...(Object.fromEntries(told) as Record<string, { looks: string }>), place: there }
}

/**
 * A shot without what was so before its user wanted it otherwise: the order of a clip tells how everybody, everything
 * and the place are beside what happens. Null without an answer.
 */
export async function beginningAs(
  wish: string,
  shot: Shot,
  storyboard: Storyboard,
  askJson: AskJson,
): Promise<Shot | null> {
  const known = beginningOf(shot, storyboard)
  const answer = await askJson({
    system: SYSTEM,
    user: [
      `WHAT THE USER WANTS: ${wish}`,
      `WHAT HAPPENS IN THE CLIP: ${shot.subjectAction || shot.action}`,
      'HOW IT BEGAN SO FAR, before anything happens:',
      JSON.stringify(known, null, 1),
      'Return the same object with only those texts and lists that contradict what the user wants, or what happens. Write each of them whole, as it is now, and without a word of how it was. {} when nothing contradicts.',
    ].join('\n'),
  })
  if (!answer) return null
  const now = (id: string) => {
    const told = recordIn(answer)[id]
    return typeof told === 'string' ? { looks: told } : recordIn(told)
  }
  const { place } = readShot(shot, storyboard)
  const looks = Object.fromEntries(
    Object.entries(known).flatMap(([id, { looks }]) => {
      const text = textIn(now(id).looks)
      const whose = id === 'place' ? place?.id : id
      return whose && text && text !== looks ? [[whose, text]] : []
    }),
  )
  const moved = Object.entries(shot.continuity.sides ?? {}).flatMap(([id, at]) => {
    const side = SIDES.find((one) => one === now(id).side)
    if (!side || side === at.side) return []
    return { id, ...(shot.viewpoint === 'opposite' ? mirrored({ ...at, side }) : { ...at, side }) }
  })
  const { state = { start: {}, end: {}, changes: [] } } = shot
  const bodies = (moment: 'start' | 'end') =>
    mapValues(state[moment], (body, id) => normaliseBodyState(now(id), body) ?? body)
  const others = (all: ShotState['byNow']) => all && mapValues(all, (one) => without(one, Object.keys(looks)))
  const left = asLeft(known.place.changed)
  return {
    ...shot,
    looks: { ...shot.looks, ...looks },
    stage: [...shot.stage.filter(({ id }) => !moved.some((one) => one.id === id)), ...moved],
    state: {
      ...state,
      start: bodies('start'),
      end: bodies('end'),
      byNow: others(state.byNow),
      things: others(state.things),
      place: mapValues(state.place ?? { start: left, end: left }, (one) => placeAfter(now('place'), one)),
    },
  }
}
