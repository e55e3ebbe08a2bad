import type { DragEvent } from 'react'
import { findLayer } from '@/common/graphics'
import { whileHeld } from '@/ui/shell/kit'
import { hitTestLayers } from '../hit'
import { addEffectParams } from '../timeline/addEffect'
import { droppedEffect, graphicViewStore, hasEffect } from '../view'
import type { Stage } from './stage'

/** Effects of the browser can be dropped onto a layer of the picture. */
export function effectDrop(stage: Stage | null) {
  const layerAt = (event: DragEvent) => {
    if (!stage) return null
    const { comp, frame, toComp, tolerance, lockedIds } = stage
    const nulls = comp.layers.filter(({ kind }) => kind === 'null').map(({ id }) => id)
    const exclude = new Set([...lockedIds, ...nulls])
    return hitTestLayers(frame, toComp(event), { tolerance, exclude })
  }
  return {
    ...whileHeld((event: DragEvent) => {
      if (!hasEffect(event.dataTransfer)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = layerAt(event) ? 'copy' : 'none'
    }),
    onDrop(event: DragEvent) {
      const effect = droppedEffect(event.dataTransfer)
      const layerId = effect && layerAt(event)
      if (!stage || !layerId || !findLayer(stage.comp, layerId)) return
      event.preventDefault()
      const params = addEffectParams(stage.compId, [layerId], effect)
      if (!params || stage.can('effect.add', params) !== true) return
      stage.run('effect.add', params)
      graphicViewStore.set({ selectedLayerIds: [layerId] })
    },
  }
}
