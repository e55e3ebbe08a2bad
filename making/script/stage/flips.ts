import type { Scene, Side, StageEntry } from '../records'
import { OTHER_SIDE } from './positions'

const TURNED = { left: 'right', right: 'left', camera: 'camera', away: 'away' } as const

/**
 * Leaves people on the side where they were: only whom the picture before was about may have gone over, and the camera
 * may look from the opposite side.
 */
export function keepSides(
  scene: Pick<Scene, 'shots'>,
  placed: readonly { id: string; side: Side }[] = [],
): void {
  const sides = new Map(placed.map(({ id, side }) => [id, side]))
  let moved: string | undefined
  for (const shot of scene.shots) {
    const hasCrossed = ({ id, side }: StageEntry) => side !== 'centre' && sides.get(id) === OTHER_SIDE[side]
    // Who is new there stands opposite them, as was meant.
    if (shot.viewpoint !== 'opposite' && shot.stage.some((entry) => entry.id !== moved && hasCrossed(entry)))
      shot.stage = shot.stage.map((entry) =>
        sides.has(entry.id) && !hasCrossed(entry)
          ? entry
          : { ...entry, side: OTHER_SIDE[entry.side], faces: TURNED[entry.faces] },
      )
    for (const { id, side } of shot.stage) sides.set(id, side)
    moved = shot.entityIds[0]
  }
}
