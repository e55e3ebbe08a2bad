/*
 * Turns the selected ids into layers of the composition, in the order of the ids, and skips those
 * not found.
 */
import { useMemo } from 'react'
import { findLayer, type GraphicCompBody, type GraphicLayer } from '@/common/graphics'
import { useGraphicView } from '../../view'

export function useSelectedLayers(comp: GraphicCompBody | null): readonly GraphicLayer[] {
  const ids = useGraphicView((view) => view.selectedLayerIds)
  return useMemo(() => (comp ? ids.flatMap((id) => findLayer(comp, id) ?? []) : []), [comp, ids])
}
