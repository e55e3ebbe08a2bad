import type { BodyState, Posture, Shot } from '@/making/script'
import { joinPresent, labelled } from '../prompts/words'

type NameOf = (id: string) => string | undefined

const POSTURES: Readonly<Record<Posture, string>> = {
  standing: 'stands',
  sitting: 'sits',
  kneeling: 'kneels',
  lying: 'lies',
}
const POSTURES_DE: Readonly<Record<Posture, string>> = {
  standing: 'steht',
  sitting: 'sitzt',
  kneeling: 'kniet',
  lying: 'liegt',
}

const ID = /[a-z0-9]+(?:_[a-z0-9]+)+/g
/** Models write the ids of things where they mean them. */
const withNames = (text: string, nameOf?: NameOf) =>
  nameOf ? text.replace(ID, (id) => nameOf(id) || id.replaceAll('_', ' ')) : text

/** Models are to write "on the sofa", and some write "the sofa". */
const IS_THING = /_|^(?:the|an?|his|her|their|its)\s/i

export function describeBodyState({ posture, doing, near, holding }: BodyState, nameOf?: NameOf): string {
  const place = withNames(near, nameOf) || (posture === 'lying' ? 'on the ground' : '')
  return (
    (doing ? `is ${doing}` : POSTURES[posture]) +
    (place && (IS_THING.test(near) ? ` next to ${place}` : ` ${place}`)) +
    (holding.length > 0 ? `, holds ${holding.map((thing) => withNames(thing, nameOf)).join(' and ')}` : '')
  )
}

const statesOf = ({ entityIds, state }: Shot, moment: 'start' | 'end') =>
  entityIds.flatMap((id) => {
    const body = state?.[moment][id]
    return body ? [{ id, body }] : []
  })

/** How somebody or something is at the first and the last picture. */
const conditionsOf = ({ state }: Shot, id: string) =>
  (['start', 'end'] as const).map((moment) => state?.things?.[moment][id] || state?.byNow?.[moment][id])

/** Everybody at the first or the last picture of a shot. */
export function stateLine(shot: Shot, moment: 'start' | 'end', nameOf: NameOf): string {
  const people = statesOf(shot, moment).map(
    ({ id, body }) => `${nameOf(id) ?? id} ${describeBodyState(body, nameOf)}`,
  )
  return people.length > 0 ? `${people.join('; ')}.` : ''
}

/** How a clip begins and what changes in it. */
export function shotStateSentence(shot: Shot, nameOf: NameOf): string {
  const { start = {}, end = {}, place } = shot.state ?? {}
  const people = statesOf(shot, 'start')
  const told = (id: string, body: BodyState) => `${nameOf(id) ?? id} ${describeBodyState(body, nameOf)}`
  const begin = people.map(({ id, body }) => told(id, body) + (body.note && ` (${body.note})`))
  const changed = [
    ...people.flatMap(({ id, body }) =>
      end[id] && told(id, end[id]) !== told(id, body) ? [told(id, end[id])] : [],
    ),
    ...statesOf(shot, 'end').flatMap(({ id, body: { wears } }) =>
      wears === start[id]?.wears ? [] : [`${nameOf(id) ?? id} wears ${wears || 'their own clothes again'}`],
    ),
    ...shot.entityIds.flatMap((id) => {
      const [before, after] = conditionsOf(shot, id)
      return after && after !== before ? [`${nameOf(id) ?? id}: ${after}`] : []
    }),
    ...(place?.end.light && place.end.light !== place.start.light ? [`the light: ${place.end.light}`] : []),
  ]
  if (people.length === 0 && changed.length === 0) return ''
  return joinPresent(
    [
      labelled('At the start of this shot: ', begin.join('; '), '.'),
      changed.length > 0 ? `By its end: ${changed.join('; ')}.` : 'Nobody changes posture.',
      'Nothing that already happened is undone or repeated.',
    ],
    ' ',
  )
}

/** For the user, under what is seen in a shot: places and things stand there in the model's English. */
export function afterStateLineDe(shot: Shot, nameOf: NameOf): string {
  const people = statesOf(shot, 'end').map(
    ({ id, body }) => `${nameOf(id) ?? id} ${body.doing ? 'ist in Bewegung' : POSTURES_DE[body.posture]}`,
  )
  return people.length > 0 ? `Danach: ${people.join('; ')}` : ''
}
