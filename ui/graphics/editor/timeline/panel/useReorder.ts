import { type PointerEvent, type RefObject, useCallback, useRef, useState } from 'react'
import { DRAG_THRESHOLD, trackPointerChoice } from '../../editing'
import { graphicViewStore } from '../../view'
import type { TimelineDesk } from '../desk'
import { layerSelectionAfter } from '../keys/selection'
import { type DropEdge, dropEdgeAt, indexAfterDrop, type Line } from './lines'

/** Selects a layer by its row and lets it be dragged to another place in the list. */
export function useReorder(
  body: RefObject<HTMLElement | null>,
  lines: readonly Line[],
  { compId, run, getComp }: Pick<TimelineDesk, 'compId' | 'run' | 'getComp'>,
) {
  const [edge, setEdge] = useState<DropEdge | null>(null)
  const latest = useRef(lines)
  latest.current = lines
  const start = useCallback(
    (layerId: string, press: PointerEvent) => {
      const selected = graphicViewStore.get().selectedLayerIds
      if (press.shiftKey)
        return graphicViewStore.set({ selectedLayerIds: layerSelectionAfter(selected, layerId, press) })
      if (selected.length !== 1 || selected[0] !== layerId)
        graphicViewStore.set({ selectedLayerIds: [layerId] })
      let target: DropEdge | null = null
      trackPointerChoice(
        ({ clientY }) => {
          const box = body.current?.getBoundingClientRect()
          if (!box || (!target && Math.abs(clientY - press.clientY) < DRAG_THRESHOLD)) return
          target = dropEdgeAt(latest.current, clientY - box.top)
          setEdge(target)
        },
        (release) => {
          setEdge(null)
          const layers = getComp()?.layers ?? []
          const indexOf = (id: string) => layers.findIndex((layer) => layer.id === id)
          const from = indexOf(layerId)
          if (!target || !release || from < 0) return
          const toIndex = indexAfterDrop(from, indexOf(target.layerId), target.after)
          if (toIndex !== from) run('layer.reorder', { compId, layerId, toIndex })
        },
      )
    },
    [body, compId, run, getComp],
  )
  return { edge, start }
}
