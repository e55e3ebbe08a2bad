import { useEffect, useRef, useState } from 'react'
import { fpsToRational, getGraphicCommand } from '@/common/graphics'
import { canvasOf } from '@/common/project'
import { secondsToTicks } from '@/common/time'
import { timelineEnd } from '@/common/timeline'
import { type EditorContextValue, useEditor, useEditorSelector, useEditorView } from '@/ui/editor/state'
import { documentOf } from '../editing'
import { newCompParams } from '../menus'
import { graphicViewStore } from '../view'

const NEW_COMP_SECONDS = 10
const EMPTY_VIEW = { activeCompId: null, selectedLayerIds: [], selectedKeyIds: [], time: 0 }

/** Makes sure that an opened project holds a graphic; answers why there is none. */
function openGraphicDocument(editor: EditorContextValue): string | null {
  const state = editor.getState()
  const { canvasSettings, fps } = state
  const { width, height } = canvasOf(state)
  editor.dispatch({
    type: 'GFX_MIGRATE_FROM_TRACKS',
    payload: { canvas: { ...canvasSettings, width, height }, fps, duration: timelineEnd(state.tracks) },
  })
  // It may have been opened for another composition than the last time.
  const params = { compId: graphicViewStore.get().activeCompId }
  editor.dispatch({ type: 'GFX_COMMAND', payload: { id: 'comp.setActive', params } })
  if (state.graphicDocument) return null
  // Nobody can undo the graphic into nothing.
  editor.clearHistory()
  if (documentOf(editor)) return null
  const settings = newCompParams({
    width,
    height,
    fps: fpsToRational(fps || 30),
    duration: secondsToTicks(NEW_COMP_SECONDS),
    background: canvasSettings?.backgroundColor,
  })
  editor.dispatch({ type: 'GFX_COMMAND', payload: { id: 'comp.new', params: settings } })
  editor.clearHistory()
  if (documentOf(editor)) return null
  const reason = getGraphicCommand('comp.new')?.enabled?.(null as never, EMPTY_VIEW, settings)
  return `Komposition konnte nicht angelegt werden: ${typeof reason === 'string' ? reason : 'unbekannter Grund'}`
}

/** Runs once the project is loaded, and again when another state without a graphic takes its place. */
export function useGraphicDocumentBootstrap(): string | null {
  const editor = useEditor()
  const path = useEditorView((view) => view.currentProjectPath)
  const isMissing = useEditorSelector((state) => !state.graphicDocument)
  const opened = useRef<string | null | undefined>(undefined)
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    // A graphic that was opened already would lose what its conversion has to say.
    if (opened.current === path && !isMissing) return
    opened.current = path
    setError(openGraphicDocument(editor))
  }, [editor, path, isMissing])
  return error
}
