import type { Posture, RoomPerson, RoomPlan, ShotLayout } from '@/making/script'
import { centimetres, distance } from './measures'

/** Somebody as the sketch draws them. */
interface PlacedPerson extends RoomPerson {
  pose?: Posture
  /** What they change to in the shot. */
  poses?: Posture[]
}
export type PlacedRoom = Omit<RoomPlan, 'people'> & { people: PlacedPerson[] }

/** A room with everybody where they are when a shot begins. */
export const roomPlanAtShot = (
  plan: RoomPlan,
  { at, poses }: Pick<ShotLayout, 'at' | 'poses'>,
): PlacedRoom => ({
  ...plan,
  people: plan.people.map((person) => {
    const here = at[person.id]
    if (!here) return person
    const pose = here.pose ?? (here.seated ? 'sitting' : 'standing')
    const taken = poses.filter(({ id }) => id === person.id).map(({ to }) => to)
    return {
      ...person,
      pos: here.pos,
      facing: here.facing ?? person.facing,
      pose,
      seated: pose === 'sitting',
      poses: [...new Set(taken)],
    }
  }),
})

const HIGH = 2.2
const LOW = 1.1

/** Distances in a shot, in one line for whoever draws it; empty when there is nothing to say. */
export function shotLayoutText(
  { room, objects }: RoomPlan,
  { at, moves, camera }: ShotLayout,
  characterIds: readonly string[],
  nameOf: (id: string) => string,
): string {
  const placed = characterIds.flatMap((id) => (at[id] ? [{ name: nameOf(id), pos: at[id].pos }] : []))
  const things = placed.flatMap(({ name, pos }) =>
    objects
      .toSorted((a, b) => distance(a.pos, pos) - distance(b.pos, pos))
      .slice(0, 2)
      .map((object) => {
        const [dx, dz] = [object.pos[0] - pos[0], object.pos[1] - pos[1]]
        const depth = dz > 0 ? 'behind' : 'in front of'
        const side = dx > 0 ? 'to the right of' : 'to the left of'
        const relation = Math.abs(dz) >= Math.abs(dx) ? depth : side
        return `the ${object.name} ${distance(object.pos, pos)} m ${relation} ${name}`
      }),
  )
  const pairs = placed.flatMap((one, index) =>
    placed
      .slice(index + 1)
      .map((other) => `${one.name} and ${other.name} ${distance(one.pos, other.pos)} m apart`),
  )
  const walked = moves.map(
    ({ id, from, to }) => `${nameOf(id)} moves ${distance(from, to)} m during the shot`,
  )
  const [first] = placed
  const [x, y, z] = camera.pos
  const height = y > HIGH ? 'high above eye level' : y < LOW ? 'low, below eye level' : 'at eye height'
  const seen = first
    ? [
        `the camera ${distance([x, z], first.pos)} m from ${first.name}, ${height}, a ${camera.focalMm || 35} mm lens`,
      ]
    : []
  const parts = [...things, ...pairs, ...walked, ...seen]
  const size = [room.width, room.depth, room.height].map(centimetres)
  return parts.length > 0 ? `Room ${size[0]} × ${size[1]} m, ${size[2]} m high; ${parts.join('; ')}` : ''
}
