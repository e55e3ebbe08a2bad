/*
 * Takes the presses made with the select tool. Each left press is hit tested against the drawn
 * frame: a hit goes to the timeline's pressLayer and may go on as a move gesture, while a miss
 * without a modifier key empties the shared selection. Locked layers are passed over.
 */
import type { PointerEvent } from 'react'
import { hasModifier } from '@/ui/editor/curves'
import { hitTestLayers } from '../hit'
import { pressLayer } from '../timeline'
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
    if (layerId) {
      // A move starts only if pressLayer answers yes; otherwise the press ends with what it did to
      // the selection.
      if (pressLayer(layerId, event)) beginTransformGesture({ kind: 'move', event, stage, layerId })
    } else if (!hasModifier(event) && graphicViewStore.get().selectedLayerIds.length > 0)
      graphicViewStore.set({ selectedLayerIds: [] })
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
