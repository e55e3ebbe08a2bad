/*
 * Translates a preset curve, given in shares of time and of change, into the speed and influence
 * that keys store. It goes through each property touched by the selection, picks the segments
 * between chosen keys and returns one change for either end of each segment, ready to be sent as
 * commands.
 */
import {
  findLayer,
  findProperty,
  type GraphicCompBody,
  type KeyEase,
  type KeyRef,
  resolvedKeys,
  valueDistance,
} from '@/common/graphics'
import { TICKS_PER_SECOND } from '@/common/time'
import type { EasePreset } from '@/ui/editor/curves'

/** A handle right on its key has no direction. */
const LEAST_SHARE = 0.001

/** A ready-made curve for the ways between selected keys; a single key gets it for the way that it starts. */
export function presetEases(
  comp: Pick<GraphicCompBody, 'layers'>,
  refs: readonly KeyRef[],
  { outX, outY, inX, inY }: Pick<EasePreset, 'outX' | 'outY' | 'inX' | 'inY'>,
) {
  const chosen = new Set(refs.map(({ keyId }) => keyId))
  // One ref for each property is enough, as its chosen keys are found again by id below.
  const properties = new Map(refs.map((ref) => [`${ref.layerId}|${ref.path}`, ref]))
  return [...properties.values()].flatMap(({ layerId, path }) => {
    const layer = findLayer(comp, layerId)
    const leaf = layer && findProperty(layer, path)
    const keys = leaf ? resolvedKeys(leaf) : []
    // Counted within each property, so one selected key on each of two properties is alone on
    // both.
    const isAlone = keys.filter(({ id }) => chosen.has(id)).length === 1
    return keys.slice(0, -1).flatMap((a, index) => {
      const b = keys[index + 1]!
      if (!chosen.has(a.id) || !(isAlone || chosen.has(b.id))) return []
      const perSecond = valueDistance(a.v, b.v) / ((b.t - a.t) / TICKS_PER_SECOND)
      // With a share of 0.25, a rise of 0.5 and 100 units per second on average, the influence is
      // 25 and the speed 0.5 / 0.25 * 100 = 200. The least share keeps the division finite.
      const ease = (share: number, rise: number): KeyEase => {
        const x = Math.max(LEAST_SHARE, share)
        return { influence: x * 100, speed: (rise / x) * perSecond }
      }
      const ref = (keyId: string) => [{ layerId, path, keyId }]
      // The arriving handle is measured back from the end of the segment, hence the differences
      // from 1.
      return [
        { keyRefs: ref(a.id), easeOut: ease(outX, outY) },
        { keyRefs: ref(b.id), easeIn: ease(1 - inX, 1 - inY) },
      ]
    })
  })
}
