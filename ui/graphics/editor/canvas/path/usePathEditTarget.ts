/*
 * Hands out the edited path from the view store only while it can still be edited, and clears it
 * from the store otherwise. The check runs during the render and the clearing in an effect after
 * it, so a stale target is already withheld in the render that finds it stale.
 */
import { useEffect } from 'react'
import { findLayer, type GraphicCompBody } from '@/common/graphics'
import { graphicViewStore, useGraphicView } from '../../view'
import { resolveEditedPath } from './editedItem'

/**
 * Only whether the path resolves counts here; its matrix is thrown away, so any place will do.
 */
const ANYWHERE = { zoom: 1, pan: [0, 0] as const }

/** The path whose points are being edited; it ends with the tool, the selection or the path itself. */
export function usePathEditTarget(comp: GraphicCompBody, time: number) {
  const editing = useGraphicView((view) => view.editingPath)
  const tool = useGraphicView((view) => view.tool)
  const selected = useGraphicView((view) => view.selectedLayerIds)
  const layer = editing && findLayer(comp, editing.layerId)
  const isOn =
    tool === 'select' &&
    layer !== null &&
    !layer.switches.locked &&
    selected.includes(layer.id) &&
    resolveEditedPath(comp, layer, editing!.itemPath, time, ANYWHERE) !== null
  useEffect(() => {
    if (editing && !isOn) graphicViewStore.set({ editingPath: null })
  }, [editing, isOn])
  return isOn ? { layer, itemPath: editing!.itemPath } : null
}
