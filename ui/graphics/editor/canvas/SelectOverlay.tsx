import type { PointerEvent } from 'react'
import { hitTestLayers } from '../hit'
import { layerSelectionAfter } from '../timeline'
import { graphicViewStore } from '../view'
import { beginTransformGesture } from './gizmo/transformGesture'
import { type OnScreen, type Stage, useStage } from './stage'

export const pickLayer = ({ frame, toComp, tolerance, lockedIds }: Stage, pointer: OnScreen) =>
  hitTestLayers(frame, toComp(pointer), { tolerance, exclude: lockedIds })

export function SelectOverlay({ onOpen }: { onOpen: (pointer: OnScreen) => void }) {
  const stage = useStage()
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    const layerId = pickLayer(stage, event)
    const { selectedLayerIds: selected } = graphicViewStore.get()
    if (!layerId) {
      if (!event.shiftKey && selected.length > 0) graphicViewStore.set({ selectedLayerIds: [] })
      return
    }
    graphicViewStore.set({ selectedLayerIds: layerSelectionAfter(selected, layerId, event) })
    if (!event.shiftKey) beginTransformGesture({ kind: 'move', event, stage, layerId })
  }

  return (
    <div
      role="application"
      aria-label="Ebenen auswählen und verschieben"
      data-tool="select"
      className="absolute inset-0 touch-none"
      onPointerDown={press}
      onDoubleClick={onOpen}
    />
  )
}
