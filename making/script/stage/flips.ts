import type { Scene, Side } from '../records'

/** The first person who is suddenly on the other side, without a walk and without the camera crossing. */
export function firstSideFlip(
  scene: Pick<Scene, 'shots'>,
  { placed = [] }: { placed?: readonly { id: string; side: Side }[] } = {},
): { shotId: string; entityId: string; was: Side; now: Side } | null {
  const sides = new Map(placed.map(({ id, side }) => [id, side]))
  let moved: string | undefined
  for (const { id: shotId, stage, viewpoint, entityIds } of scene.shots) {
    for (const { id, side } of stage) {
      const was = sides.get(id)
      const crossed = (was === 'left' && side === 'right') || (was === 'right' && side === 'left')
      if (was && crossed && viewpoint !== 'opposite' && id !== moved)
        return { shotId, entityId: id, was, now: side }
      sides.set(id, side)
    }
    moved = entityIds[0]
  }
  return null
}

const TURNED = { left: 'right', right: 'left', camera: 'camera', away: 'away' } as const

/** Leaves everybody on the side where they were, unless a picture shows why not. */
export function keepSides(scene: Pick<Scene, 'shots'>, placed?: readonly { id: string; side: Side }[]): void {
  for (let flip = firstSideFlip(scene, { placed }); flip; flip = firstSideFlip(scene, { placed })) {
    const { shotId, entityId, was } = flip
    for (const shot of scene.shots)
      if (shot.id === shotId)
        shot.stage = shot.stage.map((entry) =>
          entry.id === entityId ? { ...entry, side: was, faces: TURNED[entry.faces] } : entry,
        )
  }
}
