import { isClose } from '../checks/terms'
import type { ClipEngine, Scene, Shot, Storyboard } from '../records'
import { speakerOfShot } from '../stage/speaker'
import { CAMERA_RESTS_S, cameraClassOf, cameraMinSeconds } from '../words/camera'

/** What the camera move of a shot takes; those of this machine hold still before a face. */
function moveSeconds(shot: Shot, scene: Scene, { entities }: Storyboard, engine: ClipEngine): number {
  const isPerson = (id: string) => entities.some((entity) => entity.id === id && entity.kind === 'character')
  const isFace = speakerOfShot(shot, scene) !== null || (isClose(shot) && shot.entityIds.some(isPerson))
  const holds = engine.local && isFace && cameraClassOf(shot.camera) !== 'push'
  return holds ? 0 : cameraMinSeconds(shot.camera)
}

interface ShotTime {
  /** With its camera move, where the film has time for that. */
  needed: number
  /** Its camera holds still instead. */
  holds: boolean
}

/** What each shot needs: in a film that would become too long, the longest camera moves are left out. */
export function shotTimes(
  storyboard: Storyboard,
  engine: ClipEngine,
  targetSeconds: number,
  wordsOf: (shot: Shot, scene: Scene) => number,
): Map<string, ShotTime> {
  const rootOf = ({ id, partOf }: Shot) => partOf ?? id
  // The clips of a long line share one move.
  const takes = storyboard.scenes.flatMap((scene) =>
    [...new Set(scene.shots.map(rootOf))].map((root) => {
      const shots = scene.shots.filter((shot) => rootOf(shot) === root)
      const move = moveSeconds(shots[0]!, scene, storyboard, engine)
      const spoken = shots.reduce((total, shot) => total + wordsOf(shot, scene), 0)
      // Without words only its move gives a picture time to be seen.
      return { shots, words: spoken || Math.max(0, move - CAMERA_RESTS_S), move }
    }),
  )
  const sum = (secondsOf: (take: (typeof takes)[number]) => number) =>
    takes.reduce((total, take) => total + secondsOf(take), 0)
  const isShort = targetSeconds > 0 && sum(({ words, move }) => Math.max(words, move)) > targetSeconds
  const rest = isShort ? CAMERA_RESTS_S : 0
  let left = isShort ? targetSeconds - sum(({ words }) => words) : Number.POSITIVE_INFINITY
  const times = takes.map(({ words, move, shots }) => ({
    shots,
    words,
    more: Math.max(0, move - rest - words),
  }))
  return new Map(
    times
      .sort((one, other) => one.more - other.more)
      .flatMap(({ shots, words, more }) => {
        const holds = more > Math.max(0, left)
        if (!holds) left -= more
        const needed = (words + (holds ? 0 : more)) / shots.length
        return shots.map(({ id }) => [id, { needed, holds }] as const)
      }),
  )
}
