/*
 * Tells for each shot, in metres, how far its people stand from the camera, the fixed things and
 * each other, and gives each scene a map of its floor. It reads the sides in the shots'
 * continuity, so these must be filled in before. Within a scene the floor moves on after each
 * shot, and where people end up is kept for the next scene in the same place.
 */
import { tenths } from '@/common/basics'
import type { Entity, FloorPoint, Scene, SceneMap, SeenPosition, Shot, Storyboard } from '../records'
import { type AnchorPoint, anchorPoints } from './anchors'
import { mirrored } from './positions'
import { advanceStaging } from './staging'

const PERSON_X = { left: -2.5, centre: 0, right: 2.5 } as const
const PERSON_Z = { near: 3, mid: 6, far: 9.5 } as const
const BESIDE = 0.6

type Names = ReadonlyMap<string, Entity>
type People = SceneMap['people']

const apart = (a: FloorPoint, b: FloorPoint) => tenths(Math.hypot(a.x - b.x, a.z - b.z))

function standing(name: string, at: FloorPoint, anchors: readonly AnchorPoint[]): string {
  const fromCamera = `about ${tenths(at.z)} m from the camera`
  // Sorted as a copy, because sort would reorder the anchors of the shared floor.
  const [nearest] = [...anchors].sort((a, b) => apart(a, at) - apart(b, at))
  if (!nearest) return `${name} stands ${fromCamera}`
  // Below 0 the person is to the left: x = -2.5 beside an anchor at 0 reads "2.5 m to its left".
  const offset = tenths(at.x - nearest.x)
  const side =
    Math.abs(offset) >= BESIDE ? ` (${Math.abs(offset)} m to its ${offset < 0 ? 'left' : 'right'})` : ''
  return `${name} stands ${apart(at, nearest)} m from the ${nearest.name}${side}, ${fromCamera}`
}

/** The floor in words, for the people in a picture. */
function mapLineOf(shot: Shot, { anchors, people }: SceneMap, names: Names): string {
  const placed = shot.entityIds.flatMap((id) =>
    people[id] ? { name: names.get(id)?.name ?? id, at: people[id] } : [],
  )
  // Takes each pair once: three people give first and second, first and third, second and third.
  const pairs = placed.flatMap((one, index) => placed.slice(index + 1).map((other) => [one, other] as const))
  return [
    ...placed.map(({ name, at }) => standing(name, at, anchors)),
    // People of whom nothing is known all stand on one spot; that is no distance worth telling.
    ...pairs
      .filter(([one, other]) => apart(one.at, other.at) > 0)
      .map(([one, other]) => `${one.name} and ${other.name} are ${apart(one.at, other.at)} m apart`),
  ].join('; ')
}

/**
 * Without a position this is the same point as "centre" and "mid".
 */
const pointOf = (position?: SeenPosition): FloorPoint =>
  position ? { x: PERSON_X[position.side], z: PERSON_Z[position.depth] } : { x: 0, z: 6 }

function peopleOf(scene: Scene, remembered: People, names: Names): People {
  const people = { ...remembered }
  for (const { entityIds, viewpoint, continuity } of scene.shots) {
    for (const id of entityIds) {
      // The first point found for somebody stays; one remembered from an earlier scene in this
      // place comes before the sides of this scene.
      if (people[id] || names.get(id)?.kind !== 'character') continue
      const seen = continuity.sides?.[id]
      // The sides are written as the shot's camera saw them, so for the opposite viewpoint a
      // second mirroring brings them back to the usual side: left became right and is left again.
      people[id] = pointOf(seen && viewpoint === 'opposite' ? mirrored(seen) : seen)
    }
  }
  return people
}

/** Puts the people and fixed things of every scene on a floor, and moves who walks by the length of the clip. */
export function addFloorPlans(storyboard: Storyboard): Storyboard {
  const names = new Map(storyboard.entities.map((entity) => [entity.id, entity]))
  const memories = new Map<string, People>()
  const scenes = storyboard.scenes.map((scene) => {
    const place = scene.environmentId ?? ''
    let floor: SceneMap = {
      anchors: anchorPoints(scene, names),
      people: peopleOf(scene, memories.get(place) ?? {}, names),
    }
    const shots = scene.shots.map((shot) => {
      const continuity = {
        ...shot.continuity,
        mapLine: mapLineOf(shot, floor, names),
        mapAt: { ...floor.people },
      }
      floor = advanceStaging(floor, shot, names)
      return { ...shot, continuity }
    })
    if (place) memories.set(place, floor.people)
    // The map shows the floor after the last shot, whereas mapAt in each shot shows it as that
    // shot begins.
    return { ...scene, shots, map: floor }
  })
  return { ...storyboard, scenes }
}
