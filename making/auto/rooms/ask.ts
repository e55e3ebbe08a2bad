/*
 * Has a model lay out a place of the film as a rough plan in metres. The same question text serves
 * two ways: pictures go to the vision model, and a place without any goes to the text model if
 * there is one. Either answer has to be a JSON object and passes through `normaliseRoomPlan`.
 * Failures end as null with a German reason for `onError`, while a cancel is thrown on.
 */
import { isRecord, messageOf } from '@/common/basics'
import type { ReferenceImage } from '@/making/generation'
import { extractModelJson, isCancel } from '@/making/model'
import {
  anchorWithPosition,
  type Entity,
  placeAnchors,
  type ReferenceItem,
  type RoomPlan,
} from '@/making/script'
import type { VisionServices } from '../deps'
import type { AskJson } from '../transport'
import { normaliseRoomPlan, type RoomCast, SHAPES } from './normalise'

interface RoomQuestion {
  place: Pick<Entity, 'name' | 'descriptor'> & Partial<Pick<Entity, 'anchors' | 'anchorPositions'>>
  items?: readonly ReferenceItem[]
  cast: readonly RoomCast[]
  /** How many pictures go along. */
  pictures: number
  /** Who is shown on the last ones, one each. */
  personPictures?: readonly { name: string }[]
  note?: string
}

/**
 * An empty list loses its title too, so the question has no headings with nothing below.
 */
const listed = (title: string, lines: readonly string[]) => (lines.length > 0 ? [title, ...lines] : [])

/**
 * Fixes the frame in which the numbers of an answer are meant: a room 6 wide and 4 deep has x from
 * -3 to 3 and z from 0 to 4.
 */
export const GEOMETRY =
  'Everything in METRES and degrees. x points to the right, y up, z away from the room front: the floor spans x from -width/2 to width/2 and z from 0 to depth; the back wall stands at z = depth. The camera usually stands at the front and looks towards the back. Facing 0 looks towards the front (towards the camera, -z), 90 towards +x.'

/** Asks for a place as a set designer would sketch it. */
function roomLayoutQuestion(question: RoomQuestion): string {
  const { place, items = [], cast, pictures, personPictures = [], note = '' } = question
  const { name, descriptor } = place
  // `pictures` counts the people's pictures as well, and those must be the last. With 5 pictures
  // and 2 people, 1 to 3 show the room and 4 and 5 one person each.
  const rooms = pictures - personPictures.length
  const called = `${name || 'the place'}${descriptor ? `: ${descriptor}` : ''}`
  const shown = personPictures.map((person, index) => `picture ${rooms + index + 1} shows ${person.name}`)
  return [
    pictures > 0
      ? `These ${pictures} pictures show one place of a film, ${called}.`
      : `A film plays in this place, ${called}.`,
    ...(shown.length > 0
      ? [
          `${rooms > 0 ? `Pictures 1 to ${rooms} show the room; ` : ''}${shown.join(', ')}. Where in the room is each of them? Do they sit (on what) or stand? What is around them?`,
        ]
      : []),
    ...listed(
      'THINGS SEEN THERE:',
      items.map(
        ({ name, role, where, usedBy }) => `- ${[name, role, where, usedBy].filter(Boolean).join('; ')}`,
      ),
    ),
    ...listed(
      'ITS FIXED THINGS, as the camera at the front sees them:',
      placeAnchors(place).map((anchor) => `- ${anchorWithPosition(anchor)}`),
    ),
    ...listed(
      'PEOPLE IN THIS PLACE:',
      cast.map(({ id, name, looks }) => `- ${id} = ${name}${looks ? `: ${looks}` : ''}`),
    ),
    'Lay the place out as a rough 3D blockout in METRES, like the plan of a set designer.',
    GEOMETRY,
    'Real sizes: a person is about 1.75 m tall, a throne about 1.2 m wide and 2-4 m tall, a table about 0.8 m high.',
    `Put every listed thing and every person where the pictures${pictures > 0 ? '' : ' of such a place would'} show them. Somebody who sits on a throne or chair sits on it: seated true, at its spot; add that seat as an object when it is not listed.`,
    'A place under the open sky (a street, a field, a balcony) has "open": true: it has neither walls nor a ceiling.',
    `Shapes: ${SHAPES.join(', ')}. Colours are "#" and six hexadecimal digits.`,
    ...(note ? [`THE DIRECTOR'S NOTE — follow it exactly: ${note}`] : []),
    'Answer as strict JSON only: {"room":{"open","width","depth","height","floor","walls"},"objects":[{"id","name","shape","size":[w,h,d],"pos":[x,z],"y","rotY","colour"}],"people":[{"id" (as listed above),"name","height","pos":[x,z],"facing","seated"}]}',
  ].join('\n')
}

interface RoomRequest extends Omit<RoomQuestion, 'pictures' | 'personPictures'> {
  frames?: readonly Partial<ReferenceImage>[]
  personFrames?: readonly { id: string; name: string; frame: Partial<ReferenceImage> }[]
  ask?: VisionServices['ask'] | null
  /** Plans places of which there is no picture. */
  askJson?: AskJson | null
  onError?: (reason: string) => void
}

/** A place as a rough model in metres; null, with its reason, when nobody can say how it looks. */
export async function askRoomPlan(request: RoomRequest): Promise<RoomPlan | null> {
  const { ask, askJson, cast, onError } = request
  // Frames without image data drop out before anything is counted, so the numbers in the question
  // match the pictures that are sent.
  const seen = (request.frames ?? []).flatMap(({ base64 }) => base64 || [])
  // Names and pictures are both taken from this filtered list; filtering only one of them would
  // pair a name with somebody else's picture.
  const people = (request.personFrames ?? []).filter(({ frame }) => frame.base64)
  const images = [...seen, ...people.map(({ frame }) => frame.base64!)]
  const question = roomLayoutQuestion({ ...request, pictures: images.length, personPictures: people })
  // Reports the reason and gives null, so that each way out can be a single `return`.
  const failed = (reason: string) => {
    onError?.(reason)
    return null
  }
  try {
    // Without a text model, a place that has no pictures still goes on to `ask`, with an empty
    // list of images.
    if (images.length === 0 && askJson) {
      const system = 'You are a set designer who plans the places of a film. Answer as strict JSON only.'
      const plan = await askJson({ system, user: question })
      return isRecord(plan) ? normaliseRoomPlan(plan, { cast }) : failed('keine Antwort')
    }
    if (!ask) return failed('kein Bildmodell verfügbar')
    const { ok, answer, error } = await ask({ images, question, label: 'Grundriss', deep: true })
    if (!ok) return failed(error || 'keine Antwort')
    const plan = extractModelJson(answer)
    // An answer that can't be used is quoted in the reason, cut to its first 120 characters.
    return isRecord(plan)
      ? normaliseRoomPlan(plan, { cast })
      : failed(`keine lesbare Antwort (${String(answer ?? '').slice(0, 120)})`)
  } catch (error) {
    // A cancel must get through; as null it would look like a failed plan, and a stopped run would
    // carry on. Other errors, also those thrown while the answer is normalised, become a reason.
    if (isCancel(error)) throw error
    return failed(messageOf(error))
  }
}
