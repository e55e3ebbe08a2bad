import type { PointerEvent } from 'react'
import { hitTestLayers } from '../hit'
import { graphicViewStore } from '../view'
import { beginTransformGesture } from './gizmo/transformGesture'
import { type Stage, useStage } from './stage'

interface OnScreen {
  clientX: number
  clientY: number
}

export const pickLayer = ({ frame, toComp, tolerance, lockedIds }: Stage, pointer: OnScreen) =>
  hitTestLayers(frame, toComp(pointer), { tolerance, exclude: lockedIds })

export function SelectOverlay({ onOpen }: { onOpen: (pointer: OnScreen) => void }) {
  const stage = useStage()
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    const layerId = pickLayer(stage, event)
    const { selectedLayerIds: selected } = graphicViewStore.get()
    if (event.shiftKey) {
      if (!layerId) return
      const others = selected.filter((id) => id !== layerId)
      graphicViewStore.set({
        selectedLayerIds: others.length < selected.length ? others : [...selected, layerId],
      })
    } else if (!layerId) {
      if (selected.length > 0) graphicViewStore.set({ selectedLayerIds: [] })
    } else {
      if (!selected.includes(layerId)) graphicViewStore.set({ selectedLayerIds: [layerId] })
      beginTransformGesture({ kind: 'move', event, stage, layerId })
    }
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
