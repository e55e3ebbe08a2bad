import { isWide, type RoomPlan, type ShotLayout } from '@/making/script'
import type { Seen } from '../prompts/seen'
import { distance } from './measures'

/** A room with those who are in a shot, where they are when it begins. */
export const roomPlanAtShot = (plan: RoomPlan, { at, poses }: Pick<ShotLayout, 'at' | 'poses'>) => ({
  ...plan,
  people: plan.people.flatMap((person, tone) => {
    const here = at[person.id]
    if (!here) return []
    const pose = here.pose ?? (here.seated ? 'sitting' : 'standing')
    const taken = poses.filter(({ id }) => id === person.id).map(({ to }) => to)
    return [
      {
        ...person,
        /** Everybody keeps their own through the film. */
        tone,
        pos: here.pos,
        facing: here.facing ?? person.facing,
        pose,
        seated: pose === 'sitting',
        poses: [...new Set(taken)],
      },
    ]
  }),
})

export type PlacedRoom = ReturnType<typeof roomPlanAtShot>

/** Who is at the same thing is no further from the others, in metres, wherever the plan has them. */
const AT_ONE_THING = 3

/** How far people are from each other and how far they walk, for whoever makes a clip that shows them whole. */
export function layoutLineOf({ shot, people }: Pick<Seen, 'shot' | 'people'>): string {
  const { layout } = shot
  // Plans know no animals.
  if (!layout || !isWide(shot) || people.some(({ animal, heads }) => animal || heads)) return ''
  const placed = people.flatMap(({ id, name }) =>
    layout.at[id] ? [{ name, pos: layout.at[id].pos, near: shot.state?.start[id]?.near }] : [],
  )
  const pairs = placed.flatMap((one, index) =>
    placed
      .slice(index + 1)
      // Plans don't follow who goes where: of two at different things none knows how far they are apart.
      .filter(({ near, pos }) => near === one.near && !(near && distance(one.pos, pos) > AT_ONE_THING))
      .map((other) => `${one.name} and ${other.name} ${distance(one.pos, other.pos)} m apart`),
  )
  const walked = people.flatMap(({ id, name }) =>
    layout.moves
      .filter((move) => move.id === id)
      .map(({ from, to }) => `${name} moves ${distance(from, to)} m during the shot`),
  )
  return [...pairs, ...walked].join('; ')
}
