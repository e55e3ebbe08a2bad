import { useEffect } from 'react'
import type { Size } from '@/common/geometry'
import { graphicViewStore } from '../../view'
import type { GraphEntry } from '../model/entries'
import { fitView, type GraphView } from '../model/plane'

/** How each choice of curves was looked at, for as long as the window is open. */
const views = new Map<string, GraphView>()
let shownKey: string | null = null
let shownMode: GraphView['mode'] = 'value'
const MOST_VIEWS = 50

/** Other curves are brought into view; those that were there before come back as they were left. */
export function useFitting(entries: readonly GraphEntry[], mode: GraphView['mode'], size: Size | null) {
  const key = entries.length > 0 ? [mode, ...entries.map(({ id }) => id)].join('\n') : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` stands for the entries, whose values may change
  useEffect(() => {
    if (!key || !size || key === shownKey) return
    if (views.size > MOST_VIEWS) views.clear()
    if (shownKey) views.set(shownKey, { ...graphicViewStore.get().graph, mode: shownMode })
    shownKey = key
    shownMode = mode
    graphicViewStore.set({ graph: views.get(key) ?? fitView(entries, mode, size) })
  }, [key, size])
}
