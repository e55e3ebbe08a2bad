import { listIn, recordIn, recordsIn } from '@/common/basics'
import type { FloorPosition, RoomObject, RoomPerson, RoomPlan } from '@/making/script'
import { centimetres, standingPlace, within } from './measures'
import { TALL } from './obstacles'

export interface RoomCast {
  id: string
  name: string
  looks?: string
}

export const SHAPES: readonly RoomObject['shape'][] = [
  'box',
  'cylinder',
  'throne',
  'table',
  'banner',
  'pillar',
  'crowd',
  'door',
  'window',
]
const USUAL_HEIGHT = 1.78

const STEPS_ASIDE = 0.6
const SHELL = /(?<!\p{L})(?:floor|ground|ceiling|walls?|room|hall)(?!\p{L})/iu
const ON_THE_SHELL = /(?<!\p{L})(?:door|window|banner|torch|painting|shield|flag)(?:e?s)?(?!\p{L})/iu

const textIn = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? `${value}`.trim() : ''
const colourIn = (value: unknown, usual: string) =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : usual

function numberIn(value: unknown, usual: number): number {
  const number = value === undefined ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : usual
}

function roomOf(answer: unknown): RoomPlan['room'] {
  const { open, width, depth, height, floor, walls } = recordIn(answer)
  return {
    ...(open === true && { open }),
    width: within(3, numberIn(width, 12), 120),
    depth: within(3, numberIn(depth, 16), 160),
    height: within(2.2, numberIn(height, 8), 60),
    floor: colourIn(floor, '#8a8a88'),
    walls: colourIn(walls, '#a5a5a2'),
  }
}

function sizeOf(given: unknown, largest: number): [number, number, number] {
  const side = (index: number) =>
    centimetres(within(0.05, Math.abs(numberIn(listIn(given)[index], 1)) || 1, largest))
  return [side(0), side(1), side(2)]
}

function objectsOf(answer: unknown, { width, depth, height }: RoomPlan['room']): RoomObject[] {
  const named = recordsIn(answer).filter(({ id, name }) => {
    const words = `${textIn(name)} ${textIn(id)}`.replaceAll('_', ' ')
    return words.trim() && (!SHELL.test(words) || ON_THE_SHELL.test(words))
  })
  return named.map(({ id, name, shape, size, pos, y, rotY, colour }, index) => {
    const [w, h, d] = sizeOf(size, Math.max(width, depth, height))
    const [x, z] = listIn(pos)
    const ownId = textIn(id) || `obj${index + 1}`
    return {
      id: ownId,
      name: textIn(name) || ownId,
      shape: SHAPES.find((known) => known === shape) ?? 'box',
      size: [w, h, d],
      pos: [
        centimetres(within(-width / 2 + w / 2, numberIn(x, 0), width / 2 - w / 2)),
        centimetres(within(d / 2, numberIn(z, depth / 2), depth - d / 2)),
      ],
      y: within(0, numberIn(y, 0), height),
      rotY: numberIn(rotY, 0),
      colour: colourIn(colour, '#b0aca4'),
    }
  })
}

/** Whoever was put into a thing stands in front of it. */
function besideThings(
  person: RoomPerson,
  objects: readonly RoomObject[],
  room: RoomPlan['room'],
): RoomPerson {
  let { pos } = person
  for (const { pos: middle, size, shape } of objects) {
    const isInside = Math.abs(pos[0] - middle[0]) < size[0] / 2 && Math.abs(pos[1] - middle[1]) < size[2] / 2
    const isSeat = shape === 'throne' || shape === 'box'
    if (isInside && size[1] >= TALL && !(person.seated && isSeat))
      pos = standingPlace([pos[0], middle[1] - size[2] / 2 - STEPS_ASIDE], room)
  }
  return { ...person, pos }
}

function peopleOf(answer: unknown, room: RoomPlan['room'], cast?: readonly RoomCast[]): RoomPerson[] {
  const people = new Map<string, RoomPerson>()
  const place = (at: FloorPosition) => standingPlace(at, room)
  for (const { id: given, name, height, pos, facing, seated } of recordsIn(answer)) {
    const id = textIn(given)
    const member = cast?.find((one) => one.id === id)
    if (!id || people.has(id) || (cast && !member)) continue
    const [x, z] = listIn(pos)
    people.set(id, {
      id,
      name: textIn(name) || member?.name || id,
      height: within(1, numberIn(height, USUAL_HEIGHT), 2.4),
      pos: place([numberIn(x, 0), numberIn(z, room.depth / 2)]),
      facing: numberIn(facing, 0),
      seated: seated === true,
    })
  }
  const missing = (cast ?? []).filter(({ id }) => !people.has(id))
  for (const [index, { id, name }] of missing.entries()) {
    const pos = place([(index - 1) * 1.2, 0.45 * room.depth])
    people.set(id, { id, name: name || id, height: USUAL_HEIGHT, pos, facing: 0, seated: false })
  }
  return [...people.values()]
}

/** A room as it can be built, from whatever a model has answered. */
export function normaliseRoomPlan(
  answer: Record<string, unknown>,
  { cast }: { cast?: readonly RoomCast[] } = {},
): RoomPlan {
  const room = roomOf(answer.room)
  const objects = objectsOf(answer.objects, room)
  const people = peopleOf(answer.people, room, cast)
  return { room, objects, people: people.map((person) => besideThings(person, objects, room)) }
}
