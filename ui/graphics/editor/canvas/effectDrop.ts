/*
 * Gives the canvas its handlers for dragged effects. While an effect is held, the layer below the
 * pointer decides the cursor; the drop tests again at its own position, applies the effect and
 * then presses the layer.
 */
import type { DragEvent } from 'react'
import { whileHeld } from '@/ui/shell/kit'
import { hitTestLayers } from '../hit'
import { dropEffect, pressLayer } from '../timeline'
import { hasEffect } from '../view'
import type { Stage } from './stage'

/** Effects of the browser can be dropped onto a layer of the picture. */
export function effectDrop(stage: Stage | null) {
  const layerAt = (event: DragEvent) => {
    if (!stage) return null
    const { comp, frame, toComp, tolerance, lockedIds } = stage
    // Null layers are passed over, so the layer behind one can take the effect.
    const nulls = comp.layers.filter(({ kind }) => kind === 'null').map(({ id }) => id)
    const exclude = new Set([...lockedIds, ...nulls])
    return hitTestLayers(frame, toComp(event), { tolerance, exclude })
  }
  return {
    ...whileHeld((event: DragEvent) => {
      if (!hasEffect(event.dataTransfer)) return
      // Browsers allow a drop only where the drag event's default is prevented.
      event.preventDefault()
      event.dataTransfer.dropEffect = layerAt(event) ? 'copy' : 'none'
    }),
    onDrop(event: DragEvent) {
      const layerId = hasEffect(event.dataTransfer) && layerAt(event)
      if (!stage || !layerId) return
      event.preventDefault()
      if (dropEffect(event.dataTransfer, layerId, { ...stage, getComp: () => stage.comp }))
        pressLayer(layerId)
    },
  }
}
