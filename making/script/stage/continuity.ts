/*
 * Walks through a storyboard in story order and writes into each shot who stands where, as its
 * camera sees it, and what has changed in the place by then. addStageContinuity keeps one memory
 * for each place and hands it to stageScene, which carries it from group to group of shots and
 * returns how the place is left. Positions are remembered as seen from the usual side, and turned
 * round only for a shot with the opposite viewpoint.
 */
import { byId, inRuns } from '@/common/basics'
import type {
  Depth,
  Entity,
  PlaceReturn,
  Scene,
  SeenPosition,
  Shot,
  ShotContinuity,
  Storyboard,
} from '../records'
import { changesAtFirst, lastingChanges, stillTrueAfter } from '../words/lasting'
import { isLitAs } from '../words/sameness'
import { facingCamera, mirrored } from './positions'
import { speakerOfShot } from './speaker'

type Positions = Map<string, SeenPosition>
type Names = ReadonlyMap<string, Entity>

/** How a place was left by the last scene in it. */
interface PlaceMemory {
  positions: Positions
  changes: string[]
}

/** Pictures of one line belong together; one without a line stands alone. */
const groupsOf = (shots: readonly Shot[]): Shot[][] =>
  inRuns(shots, ([first], { lineId }) => Boolean(lineId) && first!.lineId === lineId)

/**
 * The target may be empty; the part with "from" or "towards" then drops out and the sentence still
 * reads on.
 */
function walkPhrase(walk: 'away' | 'toward', target: string, speaks: boolean): string {
  if (walk === 'toward')
    return (
      `coming TOWARD the camera${target && ` from ${target}`}, growing larger in the frame, face to the camera; ` +
      'the ground passes beneath the feet in the direction of the walk'
    )
  const head = speaks
    ? 'head turned round towards the camera as they speak, face clearly visible'
    : 'back to the camera'
  return (
    `moving AWAY from the camera, deeper into the place${target && ` towards ${target}`}, ${head}, getting smaller ` +
    'in the frame; the feet push off the ground and the ground passes beneath them in the direction of the walk'
  )
}

/**
 * The subject is the first id that isn't known as a place. A target that is the subject itself is
 * dropped, so nobody walks towards themselves.
 */
function directionOf(shot: Shot, speaks: boolean, names: Names) {
  const subject = shot.entityIds.find((id) => names.get(id)?.kind !== 'environment')
  const target = shot.target !== subject ? names.get(shot.target) : undefined
  const { travel } = shot
  return travel === 'away' || travel === 'toward' ? walkPhrase(travel, target?.name ?? '', speaks) : ''
}

const DEPTH_ORDER: readonly Depth[] = ['near', 'mid', 'far']

/**
 * Held within the three depths: a step deeper from "far" is index 2 + 1, cut back to 2, and stays
 * "far".
 */
const stepped = (position: SeenPosition, steps: number): SeenPosition => ({
  ...position,
  depth: DEPTH_ORDER[Math.min(2, Math.max(0, DEPTH_ORDER.indexOf(position.depth) + steps))]!,
})

/**
 * The place is surely set here, since a memory is handed over only for a scene that has one.
 */
const returnTo = ({ environmentId }: Scene, { changes }: PlaceMemory, names: Names): PlaceReturn => ({
  placeId: environmentId!,
  placeName: names.get(environmentId!)?.name ?? '',
  stillTrue: [...changes],
})

/** Adds to each shot of a scene who stands where, and gives how the place is left; hours later anybody may stand anywhere. */
function stageScene(
  scene: Scene,
  memory: PlaceMemory | undefined,
  names: Names,
  goesOn: boolean,
): [Scene, PlaceMemory] {
  const inScene = new Set(
    scene.shots.flatMap(({ entityIds, stage }) => [...entityIds, ...stage.map(({ id }) => id)]),
  )
  // Who doesn't appear in this scene is dropped, and is then missing from the memory it returns as
  // well. Without goesOn everybody starts unplaced.
  const positions: Positions = new Map(
    [...((goesOn && memory?.positions) || [])].filter(([id]) => inScene.has(id)),
  )
  // Unlike the positions, the changes of a place hold even when goesOn is false.
  let changes = memory?.changes ?? changesAtFirst(names.get(scene.environmentId ?? ''))
  const returnsTo = memory ? returnTo(scene, memory, names) : null
  let opensWith = ''
  const shots: Shot[] = []

  for (const group of groupsOf(scene.shots)) {
    // The first stage that isn't empty counts for the whole group; a later one within the same
    // line isn't read.
    const stage = group.find((shot) => shot.stage.length > 0)?.stage ?? []
    for (const { id, side, faces, depth } of stage) positions.set(id, { side, faces, depth: depth ?? 'mid' })
    // Taken before the changes of this group are added below, so a picture tells what was true
    // before its line began.
    const stillTrue = changes

    group.forEach((shot, index) => {
      const speaker = speakerOfShot(shot, scene)
      const seen = (id: string) => {
        const position = positions.get(id)
        return position && shot.viewpoint === 'opposite' ? mirrored(position) : position
      }
      const sides: NonNullable<ShotContinuity['sides']> = {}
      for (const id of shot.entityIds) {
        const position = names.get(id)?.kind === 'environment' ? undefined : seen(id)
        // The turn to the camera is for this picture alone; the remembered position stays as it
        // was.
        if (position) sides[id] = id === speaker ? facingCamera(position) : position
      }
      const opens = index === 0 && shot.continuity.joinReason !== 'place' ? opensWith : ''
      // The old speakerId is taken out first, so that a shot in which nobody speaks doesn't keep
      // one.
      const { speakerId: _, ...continuity } = shot.continuity
      shots.push({
        ...shot,
        continuity: {
          ...continuity,
          sides,
          direction: directionOf(shot, speaker !== null, names),
          opensWith: opens,
          firstFrameHint: continuity.firstFrameHint || opens,
          returnsTo: shots.length === 0 ? returnsTo : null,
          stillTrue,
          ...(speaker && { speakerId: speaker }),
        },
      })
    })

    // Only the first person of the stage is moved by a walk, and only after the group's pictures
    // are written, so the new depth shows from the next group on. Seen from the opposite side,
    // away means nearer to the usual camera: "mid" becomes "near".
    const first = stage[0]?.id
    for (const { travel, viewpoint, changes: made } of group) {
      const deeper = viewpoint === 'opposite' ? -1 : 1
      const steps = travel === 'away' ? deeper : travel === 'toward' ? -deeper : 0
      const position = first && positions.get(first)
      if (steps && position) positions.set(first, stepped(position, steps))
      changes = lastingChanges(changes, made)
    }
    opensWith = group.findLast((shot) => shot.continuity.lastFrameHint)?.continuity.lastFrameHint ?? ''
  }
  return [
    { ...scene, shots },
    { positions, changes },
  ]
}

/** Carries from shot to shot, and from scene to scene in a place, who stands where and what has changed. */
export function addStageContinuity(storyboard: Storyboard): Storyboard {
  const names = byId(storyboard.entities)
  const memories = new Map<string, PlaceMemory>()
  const scenes = storyboard.scenes.map((scene, index) => {
    const place = scene.environmentId
    const before = storyboard.scenes[index - 1]
    // Only the scene directly before can hand on positions. Who comes back after a scene elsewhere
    // finds the changes but nobody in their old spot.
    const goesOn = before?.environmentId === place && isLitAs(before, scene)
    const [staged, memory] = stageScene(scene, place ? memories.get(place) : undefined, names, goesOn)
    const made = scene.shots.flatMap(({ changes }) => changes)
    // A key held in the yard is no longer held there once it lies in the hall. The memory of this
    // scene is stored afterwards, so its own changes aren't applied to it twice.
    for (const other of memories.values()) other.changes = stillTrueAfter(other.changes, made)
    if (place) memories.set(place, memory)
    return staged
  })
  return { ...storyboard, scenes }
}
