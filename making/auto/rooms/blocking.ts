import {
  advanceStaging,
  type Entity,
  type Faces,
  type Floor,
  type FloorPosition,
  type PlannedShot,
  placeIdOf,
  type RoomPlan,
  type Scene,
  type ShotLayout,
  type Storyboard,
} from '@/making/script'
import { readShot, type Seen } from '../prompts/seen'
import { placeCamera, viewAngle } from './camera'
import { isApart, standingPlace } from './measures'
import { outsideThings } from './obstacles'
import { seatNamed, seatPlace } from './seats'

const USUAL_SECONDS = 4
/** When a posture changes, as parts of the shot. */
const CHANGE = { from: 0.25, to: 0.75 }
type People = ShotLayout['at']
type Person = People[string]
type BlockedShot = Scene['shots'][number] &
  Partial<Pick<PlannedShot, 'quantisedSeconds' | 'requestedSeconds'>>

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

const SIDES = { left: -1, centre: 0, right: 1 } as const
/** From the middle of a place to who stands at a side. */
const ASIDE = 1
const BODY = 0.5

/** Everybody as a shot finds them; whoever stands is on the side that the script says. */
function begin({ shot: { state, viewpoint }, at }: Seen, plan: RoomPlan, before: People): People {
  const people = { ...before }
  for (const id of Object.keys(before)) {
    const side = SIDES[at.get(id)?.side ?? 'centre'] * (viewpoint === 'opposite' ? -1 : 1)
    const [x, z] = before[id]!.pos
    if (side * x < 0.5 * Math.abs(side) && !before[id]!.seated)
      people[id] = { ...before[id]!, pos: standingPlace([side * Math.max(ASIDE, Math.abs(x)), z], plan.room) }
    const [now, depth] = people[id]!.pos
    const isTaken = Object.entries(people).some(
      ([other, { pos }]) => other !== id && Math.hypot(pos[0] - now, pos[1] - depth) < BODY,
    )
    if (isTaken && !people[id]!.seated)
      people[id] = {
        ...people[id]!,
        pos: standingPlace([now + (now > 0 ? -ASIDE : ASIDE), depth], plan.room),
      }
    const body = state?.start[id]
    if (!body) continue
    const seated = body.posture === 'sitting'
    const seat = seated ? onSeat(id, body.near, plan, people) : {}
    people[id] = { ...people[id]!, pose: body.posture, seated, ...seat }
  }
  return people
}

/** Degrees from facing the camera. */
const TURNED: Readonly<Record<Faces, number>> = { camera: 0, left: -90, right: 90, away: 180 }
/** From the lens to the shoulder that it looks over, in metres. */
const SHOULDER = { before: 0.6, beside: 0.3 }

/** Those who are in the picture, turned as it shows them, and the camera that sees them. */
function inPicture(
  seen: Seen,
  plan: RoomPlan,
  people: People,
  ratio: number,
): Pick<ShotLayout, 'at' | 'camera'> {
  const { shot, about, shoulder } = seen
  const degrees = viewAngle(seen, people)
  const at = Object.fromEntries(
    seen.people.flatMap(({ id }) => {
      const person = people[id]
      if (!person) return []
      const faces = shot.continuity.sides?.[id]?.faces ?? 'camera'
      const way = faces === 'left' ? -1 : 1
      const turned = { front: 0, three_quarter: 40 * way, profile: 90 * way, back: 180 }
      const turn = id === about?.id ? turned[shot.facing] : TURNED[faces]
      return [[id, person.seated ? person : { ...person, facing: Math.round(degrees + turn) }]]
    }),
  )
  const camera = placeCamera(seen, plan, at, { degrees, ratio })
  const behind = people[shoulder?.id ?? '']
  if (!behind) return { at, camera }
  const turn = (degrees * Math.PI) / 180
  const [x, , z] = camera.pos
  const pos: FloorPosition = [
    x - Math.sin(turn) * SHOULDER.before + Math.cos(turn) * SHOULDER.beside,
    z + Math.cos(turn) * SHOULDER.before + Math.sin(turn) * SHOULDER.beside,
  ]
  const facing = Math.round(degrees + 180)
  return {
    at: { ...at, [shoulder!.id]: { ...behind, pos, facing, seated: false, pose: 'standing' } },
    camera,
  }
}

function walks(
  shot: BlockedShot,
  { room, objects }: RoomPlan,
  at: People,
  names: ReadonlyMap<string, Entity>,
): Map<string, FloorPosition> {
  const points = Object.entries(at).map(([id, { pos }]) => [id, { x: pos[0], z: pos[1] }])
  const floor: Floor = {
    anchors: objects.map(({ name, pos }) => ({ name, x: pos[0], z: pos[1] })),
    people: Object.fromEntries(points),
  }
  const moved = advanceStaging(floor, { ...shot, quantisedSeconds: shotSeconds(shot) }, names)
  const ends = new Map<string, FloorPosition>()
  for (const [id, { pos }] of Object.entries(at)) {
    const { x, z } = moved.people[id]!
    const end = standingPlace(outsideThings(pos, [x, z], objects), room)
    if (moved.people[id] !== floor.people[id] && isApart(pos, end)) ends.set(id, end)
  }
  return ends
}

function blockShot(
  shot: BlockedShot,
  { placeId, plan, before }: { placeId: string; plan: RoomPlan; before: People },
  { storyboard, ratio }: Film,
): { layout: ShotLayout; after: People } {
  const seen = readShot(shot, storyboard)
  const seconds = shotSeconds(shot)
  const at = begin(seen, plan, before)
  const after = { ...at }
  const moves = new Map<string, ShotLayout['moves'][number]>()
  const walk = (id: string, to: FloorPosition, end: number, then: Partial<Person>) => {
    const from = at[id]!.pos
    moves.set(id, { id, from, to, start: 0, end })
    after[id] = { ...after[id]!, facing: facingAlong(from, to), ...then, pos: to }
  }
  for (const [id, to] of walks(shot, plan, at, seen.byId))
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

  const isSeen = ({ id }: { id: string }) => seen.people.some((person) => person.id === id)
  return {
    layout: {
      placeId,
      ...inPicture(seen, plan, at, ratio),
      moves: [...moves.values()].filter(isSeen),
      poses: poses.filter(isSeen),
    },
    after,
  }
}

interface Film {
  storyboard: Storyboard
  /** Its width for each unit of its height. */
  ratio: number
}

/** Works out for every shot of a planned place who stands where, who walks, and where the camera is. */
export function blockShots(
  film: Film,
  plans: Readonly<Record<string, RoomPlan | undefined>>,
): Record<string, ShotLayout> {
  const left = new Map<string, People>()
  const layouts: Record<string, ShotLayout> = {}
  for (const { environmentId, shots } of film.storyboard.scenes) {
    const plan = environmentId ? plans[environmentId] : undefined
    if (!environmentId || !plan) continue
    let people =
      left.get(environmentId) ??
      Object.fromEntries(
        plan.people.map(({ id, pos, facing, height, seated }) => [id, { pos, facing, height, seated }]),
      )
    for (const shot of shots) {
      if (placeIdOf(shot, film.storyboard) !== environmentId) continue
      const { layout, after } = blockShot(shot, { placeId: environmentId, plan, before: people }, film)
      layouts[shot.id] = layout
      people = after
    }
    left.set(environmentId, people)
  }
  return layouts
}
