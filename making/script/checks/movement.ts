import type { Scene } from '../records'
import { cameraClassOf } from '../words/camera'
import { saysSame } from '../words/sameness'
import { wordsOf } from '../words/sentences'
import { isEstablishing, movementOf } from './terms'

type Scenes = readonly Pick<Scene, 'shots'>[]

const shotsIn = (scenes: Scenes) => scenes.flatMap(({ shots }) => shots)

/** The first picture with too little to see, or with what two others already do. */
export function firstEmptyShot(scenes: Scenes) {
  const seen = new Map<string, number>()
  for (const shot of shotsIn(scenes)) {
    const action = movementOf(shot).trim()
    if (wordsOf(action).length < 3) return { shotId: shot.id, why: 'too short' as const, action }
    const count = (seen.get(action.toLowerCase()) ?? 0) + 1
    if (count === 3) return { shotId: shot.id, why: 'repeated' as const, action }
    seen.set(action.toLowerCase(), count)
  }
  return null
}

/** The first picture that a viewer has already seen. */
export function firstRepeatedPicture(earlierScenes: Scenes, scene: Pick<Scene, 'shots'>) {
  const known = shotsIn(earlierScenes)
  for (const shot of scene.shots) {
    const action = movementOf(shot)
    const found = (why: 'movement' | 'framing' | 'consecutive' | 'camera', earlier: string) => ({
      shotId: shot.id,
      why,
      action,
      earlier,
    })
    const looks = ({ framing, facing, viewpoint, camera, entityIds }: typeof shot) =>
      [framing, facing, viewpoint, camera.trim().toLowerCase(), entityIds[0] ?? ''].join(' / ')
    const previous = known.at(-1)

    const same = known.find((other) => saysSame(movementOf(other), action))
    if (same) return found('movement', movementOf(same))
    if (!isEstablishing(shot)) {
      if (known.some((other) => looks(other) === looks(shot))) return found('framing', looks(shot))
      if (previous?.framing === shot.framing && previous.viewpoint === shot.viewpoint)
        return found('consecutive', `${shot.framing} / ${shot.viewpoint}`)
    }
    const move = cameraClassOf(shot.camera)
    if (previous && move && cameraClassOf(previous.camera) === move)
      return found('camera', `${previous.camera} → ${shot.camera}`)
    known.push(shot)
  }
  return null
}
