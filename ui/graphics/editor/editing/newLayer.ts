import { useEffect, useRef, useState } from 'react'
import type { GraphicCompBody } from '@/common/graphics'
import { type GraphicViewState, graphicViewStore } from '../view'

type Comp = GraphicCompBody | null

/** Finds the layer that a command has just added, and selects it. */
function newLayerTracker(getComp: () => Comp) {
  let armed: { comp: Comp; ids: ReadonlySet<string>; patch: Partial<GraphicViewState> } | null = null
  return {
    expect(patch: Partial<GraphicViewState> = {}) {
      const comp = getComp()
      if (!comp) return
      const expected = { comp, ids: new Set(comp.layers.map(({ id }) => id)), patch }
      armed = expected
      // The command was refused: a later change is not its layer.
      setTimeout(() => {
        if (armed === expected && getComp() === expected.comp) armed = null
      })
    },
    changed(comp: Comp) {
      if (!armed || armed.comp === comp) return
      const { ids, patch } = armed
      armed = null
      const added = comp?.layers.find(({ id }) => !ids.has(id))
      if (added) graphicViewStore.set({ selectedLayerIds: [added.id], ...patch })
    },
  }
}

export type ExpectNewLayer = (patch?: Partial<GraphicViewState>) => void

/** Call the answer right before a command that adds a layer to the composition. */
export function useSelectNewLayer(comp: Comp): ExpectNewLayer {
  const latest = useRef(comp)
  latest.current = comp
  const [tracker] = useState(() => newLayerTracker(() => latest.current))
  useEffect(() => tracker.changed(comp), [tracker, comp])
  return tracker.expect
}
