import {
  advanceStaging,
  type Entity,
  type FloorPosition,
  type PlannedShot,
  type RoomPlan,
  type Scene,
  type SceneMap,
  type ShotLayout,
  type Storyboard,
} from '@/making/script'
import { placeCamera } from './camera'
import { isApart, standingPlace } from './measures'
import { seatNamed, seatPlace } from './seats'

const USUAL_SECONDS = 4
/** When a posture changes, as parts of the shot. */
const CHANGE = { from: 0.25, to: 0.75 }
type People = ShotLayout['at']
type Person = People[string]
type BlockedShot = Scene['shots'][number] &
  Partial<Pick<PlannedShot, 'quantisedSeconds' | 'requestedSeconds'>>

interface Blocking {
  /** Who is heard and seen speaking. */
  speakerOf(shot: BlockedShot): string | null
}

export const shotSeconds = ({
  quantisedSeconds,
  requestedSeconds,
}: Partial<Pick<PlannedShot, 'quantisedSeconds' | 'requestedSeconds'>>): number =>
  quantisedSeconds || requestedSeconds || USUAL_SECONDS

/** How somebody is turned who has walked from one place to another. */
const facingAlong = (from: FloorPosition, to: FloorPosition) =>
  Math.round((Math.atan2(to[0] - from[0], -(to[1] - from[1])) * 180) / Math.PI) + 0

/** Somebody who sits down on a thing, or at it; as they were when the words name none. */
function onSeat(id: string, near: string, plan: RoomPlan, people: People): Partial<Person> {
  const seat = seatNamed(plan, near)
  if (!seat) return {}
  const others = Object.entries(people).filter(([other]) => other !== id)
  const pos = standingPlace(
    seatPlace(
      seat,
      others.map(([, person]) => person),
    ),
    plan.room,
  )
  return isApart(people[id]!.pos, pos) ? { pos, facing: seat.rotY } : {}
}

/** Everybody as a shot finds them. */
function begin({ state }: BlockedShot, plan: RoomPlan, before: People): People {
  const people = { ...before }
  for (const id of Object.keys(before)) {
    const body = state?.start[id]
    if (!body) continue
    const seated = body.posture === 'sitting'
    const seat = seated ? onSeat(id, body.near, plan, people) : {}
    people[id] = { ...people[id]!, pose: body.posture, seated, ...seat }
  }
  return people
}

/** Who walks, and to where. */
function walks(
  shot: BlockedShot,
  { room, objects }: RoomPlan,
  at: People,
  names: ReadonlyMap<string, Entity>,
): Map<string, FloorPosition> {
  const points = Object.entries(at).map(([id, { pos }]) => [id, { x: pos[0], z: pos[1] }])
  const floor: SceneMap = {
    anchors: objects.map(({ name, pos }) => ({ name, x: pos[0], z: pos[1] })),
    people: Object.fromEntries(points),
  }
  const moved = advanceStaging(floor, { ...shot, quantisedSeconds: shotSeconds(shot) }, names)
  const ends = new Map<string, FloorPosition>()
  for (const [id, { pos }] of Object.entries(at)) {
    const { x, z } = moved.people[id]!
    const end = standingPlace([x, z], room)
    if (moved.people[id] !== floor.people[id] && isApart(pos, end)) ends.set(id, end)
  }
  return ends
}

function blockShot(
  shot: BlockedShot,
  { placeId, plan, before }: { placeId: string; plan: RoomPlan; before: People },
  names: ReadonlyMap<string, Entity>,
  { speakerOf }: Blocking,
): { layout: ShotLayout; after: People } {
  const seconds = shotSeconds(shot)
  const at = begin(shot, plan, before)
  const after = { ...at }
  const moves = new Map<string, ShotLayout['moves'][number]>()
  const walk = (id: string, to: FloorPosition, end: number, then: Partial<Person>) => {
    const from = at[id]!.pos
    moves.set(id, { id, from, to, start: 0, end })
    after[id] = { ...after[id]!, facing: facingAlong(from, to), ...then, pos: to }
  }
  for (const [id, to] of walks(shot, plan, at, names))
    walk(id, to, seconds, { seated: false, ...(at[id]!.pose && { pose: 'standing' as const }) })

  const poses: ShotLayout['poses'] = []
  for (const { id, from, to } of shot.state?.changes ?? []) {
    if (!at[id]) continue
    const start = CHANGE.from * seconds
    poses.push({ id, from, to, start, end: CHANGE.to * seconds })
    const { pos, facing } = to === 'sitting' ? onSeat(id, shot.state!.end[id]?.near ?? '', plan, at) : {}
    // Whoever sits down walks to the seat, wherever else the words would lead.
    if (pos) walk(id, pos, start, { facing })
    after[id] = { ...after[id]!, pose: to, seated: to === 'sitting' }
  }

  const isSeenHere = (id: string) => names.get(id)?.kind === 'character' && at[id] !== undefined
  const subject = speakerOf(shot) ?? shot.entityIds.find(isSeenHere) ?? null
  const camera = placeCamera(shot, plan, at, subject)
  return { layout: { placeId, at, camera, moves: [...moves.values()], poses }, after }
}

/** Works out for every shot of a planned place who stands where, who walks, and where the camera is. */
export function blockShots(
  {
    scenes,
    entities,
  }: { scenes: readonly (Pick<Scene, 'environmentId'> & { shots: readonly BlockedShot[] })[] } & Pick<
    Storyboard,
    'entities'
  >,
  plans: Readonly<Record<string, RoomPlan | undefined>>,
  blocking: Blocking,
): Record<string, ShotLayout> {
  const names = new Map(entities.map((entity) => [entity.id, entity]))
  const left = new Map<string, People>()
  const layouts: Record<string, ShotLayout> = {}
  for (const { environmentId, shots } of scenes) {
    const plan = environmentId ? plans[environmentId] : undefined
    if (!environmentId || !plan) continue
    let people =
      left.get(environmentId) ??
      Object.fromEntries(
        plan.people.map(({ id, pos, facing, height, seated }) => [id, { pos, facing, height, seated }]),
      )
    for (const shot of shots) {
      const { layout, after } = blockShot(
        shot,
        { placeId: environmentId, plan, before: people },
        names,
        blocking,
      )
      layouts[shot.id] = layout
      people = after
    }
    left.set(environmentId, people)
  }
  return layouts
}
