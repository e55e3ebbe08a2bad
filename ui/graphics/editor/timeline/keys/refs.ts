import {
  type FrameRate,
  findLayer,
  findProperty,
  type GraphicCompBody,
  type KeyRef,
  resolvedKeys,
} from '@/common/graphics'
import { snapTicksToFrame } from '@/common/time'

/** Tells whether keys can move by some ticks, neither onto one of the same property that stays nor out of the film. */
export function keyMoveCheck(
  comp: Pick<GraphicCompBody, 'layers'>,
  refs: readonly KeyRef[],
  fps: FrameRate,
): (total: number) => boolean {
  const chosen = new Set(refs.map(({ keyId }) => keyId))
  const places = new Map(refs.map((ref) => [`${ref.layerId}|${ref.path}`, ref]))
  const properties = [...places.values()].flatMap(({ layerId, path }) => {
    const layer = findLayer(comp, layerId)
    const leaf = layer && findProperty(layer, path)
    if (!leaf) return []
    const keys = resolvedKeys(leaf)
    const timesOf = (isMoving: boolean) => keys.flatMap(({ id, t }) => (chosen.has(id) === isMoving ? t : []))
    return { moving: timesOf(true), resting: new Set(timesOf(false).map((t) => snapTicksToFrame(t, fps))) }
  })
  return (total) =>
    properties.every(
      ({ moving, resting }) =>
        !moving.some((t) => (total < 0 && t + total < 0) || resting.has(snapTicksToFrame(t + total, fps))),
    )
}

/** How far keys can move back until the first of them stands at the beginning of the film. */
export function earliestMove(comp: Pick<GraphicCompBody, 'layers'>, refs: readonly KeyRef[]): number {
  const times = refs.flatMap(({ layerId, path, keyId }) => {
    const layer = findLayer(comp, layerId)
    const leaf = layer && findProperty(layer, path)
    return leaf ? resolvedKeys(leaf).flatMap(({ id, t }) => (id === keyId ? t : [])) : []
  })
  return Math.min(0, -Math.min(...times))
}
