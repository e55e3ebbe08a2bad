/*
 * Builds a setter that runs `prop.set` for each target with the same coalesce key. Document and
 * playhead are read when it is called, and a target whose layer or property isn't found is passed
 * over.
 */
import {
  findComp,
  findLayer,
  type GraphicDocument,
  isHoldProperty,
  layerPropertyAt,
  samplePropertyAt,
} from '@/common/graphics'
import type { RunGraphicCommand } from '../../editing'
import { graphicViewStore } from '../../view'
import type { SetValue } from './types'

/** Writes one change to several layers, as one step; of a list, each keeps the parts that weren't touched. */
export const setOnTargets =
  (
    compId: string,
    targets: readonly { layerId: string; path: string }[],
    run: RunGraphicCommand,
    getDoc: () => GraphicDocument | null,
  ): SetValue =>
  (value, coalesceKey, change) => {
    const comp = findComp(getDoc(), compId)
    const { time } = graphicViewStore.get()
    for (const { layerId, path } of targets) {
      const layer = comp && findLayer(comp, layerId)
      const leaf = layer && layerPropertyAt(layer, path)
      if (!leaf) continue
      const own = samplePropertyAt(leaf, time, isHoldProperty(path, layer))
      // If this layer has [10, 20] at the playhead, dim 1 changed to 5 writes [10, 5]; without a
      // change, `value` goes in whole.
      const next = change && Array.isArray(own) ? own.with(change.dim, change.dimValue) : value
      run('prop.set', { compId, layerId, path, value: next }, { coalesceKey })
    }
  }
