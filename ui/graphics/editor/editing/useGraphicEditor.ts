import { useCallback, useEffect, useMemo, useRef } from 'react'
import {
  asGraphicDocument,
  canRunGraphicCommand,
  findComp,
  type GraphicCompBody,
  type GraphicDocument,
  type GraphicView,
  type Verdict,
} from '@/common/graphics'
import { secondsToTicks } from '@/common/time'
import { type EditorContextValue, useEditor, useEditorSelector } from '@/ui/editor/state'
import { graphicViewStore, useGraphicView } from '../view'

interface RunOptions {
  /** Commands that follow each other with the same key make one step. */
  coalesceKey?: string
}

export type RunGraphicCommand = (id: string, params?: object, options?: RunOptions) => void
export type CanRunGraphicCommand = (id: string, params?: object) => Verdict

export interface GraphicEditor {
  doc: GraphicDocument | null
  /** The composition that shows. */
  comp: GraphicCompBody | null
  compId: string | null
  run: RunGraphicCommand
  can: CanRunGraphicCommand
  /** The latest document, also between several commands of one event. */
  getDoc(): GraphicDocument | null
}

/** The composition of the view, else the document's own, else its first one. */
export function resolveActiveCompId(doc: GraphicDocument | null, wanted: string | null): string | null {
  if (findComp(doc, wanted)) return wanted
  const own = doc?.settings.activeCompId ?? null
  if (findComp(doc, own)) return own
  return doc?.items.find(({ kind }) => kind === 'comp')?.id ?? null
}

export const documentOf = ({ getState }: Pick<EditorContextValue, 'getState'>): GraphicDocument | null =>
  asGraphicDocument(getState().graphicDocument)

/** What a command may know of the screen, at this moment. */
export function currentGraphicView({ playhead }: Pick<EditorContextValue, 'playhead'>): GraphicView {
  const { activeCompId, selectedLayerIds, selectedKeyIds } = graphicViewStore.get()
  return { activeCompId, selectedLayerIds, selectedKeyIds, time: secondsToTicks(playhead.getTime()) }
}

/** Answers what has been added to a composition since. */
function newLayerTracker(getComp: () => GraphicCompBody | null) {
  const layerIds = () => getComp()?.layers.map(({ id }) => id) ?? []
  const known = new Set(layerIds())
  return () => layerIds().filter((id) => !known.has(id))
}

/** The open graphic and the one way to change it. */
export function useGraphicEditor(): GraphicEditor {
  const editor = useEditor()
  const doc = useEditorSelector((state) => asGraphicDocument(state.graphicDocument))
  const wanted = useGraphicView((view) => view.activeCompId)
  const compId = resolveActiveCompId(doc, wanted)

  const own = doc?.settings.activeCompId ?? null
  const lastOwn = useRef(own)
  useEffect(() => {
    if (!doc) return
    const hasChanged = lastOwn.current !== null && own !== lastOwn.current
    lastOwn.current = own
    // A new composition, or an undo, shows what it changed.
    if (hasChanged && findComp(doc, own)) graphicViewStore.set({ activeCompId: own })
    else if (compId !== wanted) graphicViewStore.set({ activeCompId: compId })
  }, [doc, own, compId, wanted])

  const run = useCallback<RunGraphicCommand>(
    (id, params = {}, { coalesceKey } = {}) => {
      const view = currentGraphicView(editor)
      const shownId = resolveActiveCompId(documentOf(editor), view.activeCompId)
      const newLayers = newLayerTracker(() => findComp(documentOf(editor), shownId))
      editor.dispatch({ type: 'GFX_COMMAND', payload: { id, params, view, coalesceKey } })
      // Whoever adds a layer or copies some goes on with these. Nesting leaves guides as well, behind the new layer.
      const chosen = id === 'layer.duplicate' ? newLayers() : newLayers().slice(0, 1)
      if (chosen.length > 0) graphicViewStore.set({ selectedLayerIds: chosen })
    },
    [editor],
  )
  const can = useCallback<CanRunGraphicCommand>(
    (id, params = {}) => canRunGraphicCommand(doc, { id, params }, currentGraphicView(editor)),
    [editor, doc],
  )
  const getDoc = useCallback(() => documentOf(editor), [editor])
  return useMemo(
    () => ({ doc, comp: findComp(doc, compId), compId, run, can, getDoc }),
    [doc, compId, run, can, getDoc],
  )
}
