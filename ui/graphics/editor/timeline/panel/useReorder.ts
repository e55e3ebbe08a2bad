/*
 * Turns a press on a layer's row into a choice and, once the pointer has moved far enough, into a
 * drag. `edge` is where the layers would land, for drawing, and `target` holds the same for the
 * release.
 */
import { type PointerEvent, type RefObject, useCallback, useRef, useState } from 'react'
import { STILL_PX } from '@/ui/shell/kit'
import { trackPointerChoice } from '../../editing'
import type { TimelineDesk } from '../desk'
import { layersWith, pressLayer } from '../keys/selection'
import { type DropEdge, dropEdgeAt, indexAfterDrop, type Line } from './lines'

/** Selects a layer by its row and lets it be dragged to another place in the list. */
export function useReorder(
  body: RefObject<HTMLElement | null>,
  lines: readonly Line[],
  { compId, run, getComp }: Pick<TimelineDesk, 'compId' | 'run' | 'getComp'>,
) {
  const [edge, setEdge] = useState<DropEdge | null>(null)
  // The ref lets a running drag see the current lines, while `start` doesn't change with them.
  const latest = useRef(lines)
  latest.current = lines
  const start = useCallback(
    (layerId: string, press: PointerEvent) => {
      if (!pressLayer(layerId, press)) return
      let target: DropEdge | null = null
      trackPointerChoice(
        ({ clientY }) => {
          const box = body.current?.getBoundingClientRect()
          // The threshold counts until there is a target; after that, small ways back to the start
          // are followed too.
          if (!box || (!target && Math.abs(clientY - press.clientY) < STILL_PX)) return
          target = dropEdgeAt(latest.current, clientY - box.top)
          setEdge(target)
        },
        (release) => {
          setEdge(null)
          if (!release || !target) return
          const comp = getComp()
          // Locked layers stay, so they must also count as staying when the index is worked out.
          const free = layersWith(comp, layerId).filter(({ switches }) => !switches.locked)
          const layerIds = free.map(({ id }) => id)
          const toIndex = indexAfterDrop(comp?.layers.map(({ id }) => id) ?? [], layerIds, target)
          run('layer.reorder', { compId, layerIds, toIndex })
        },
      )
    },
    [body, compId, run, getComp],
  )
  return { edge, start }
}
