/*
 * Shows the graph editor in a panel under a drag handle that sets its height. The selector looks
 * up the selected clip in the editor state, and the panel holds either the editor for that clip or
 * a hint with a close button of its own. Both dispatch the same toggle when they are closed.
 */
import { clipById } from '@/common/editing/effects'
import { ResizeHandle } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { EmptyState, IconButton } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { GraphEditor } from './GraphEditor'

/**
 * The minimum is also set as a style, so that neither a smaller kept height nor a shrinking flex
 * layout gets below it.
 */
const GRAPH_DOCK_MIN_HEIGHT = 160
const GRAPH_DOCK_MAX_HEIGHT = 640

export function GraphEditorDock() {
  const { dispatch } = useEditor()
  const [height, setHeight] = useKept('graph dock height', 260)
  const clip = useEditorSelector((state) => clipById(state, state.selectedClipId))
  const close = () => dispatch({ type: 'TOGGLE_GRAPH_EDITOR' })
  return (
    <>
      <ResizeHandle
        axis="y"
        label="Höhe des Diagrammeditors"
        target={(handle) => handle.nextElementSibling}
        direction={-1}
        min={GRAPH_DOCK_MIN_HEIGHT}
        max={() => GRAPH_DOCK_MAX_HEIGHT}
        onResize={setHeight}
      />
      <div
        className="shrink overflow-hidden border-line border-y bg-surface-1"
        style={{ height, minHeight: GRAPH_DOCK_MIN_HEIGHT }}
      >
        {clip ? (
          <GraphEditor clip={clip} onClose={close} />
        ) : (
          <>
            <IconButton
              icon="close"
              size="xs"
              aria-label="Graph Editor schließen"
              onClick={close}
              className="float-right m-1.5"
            />
            <EmptyState
              icon="show_chart"
              message="Wähle einen Clip mit Keyframes, um seine Kurven zu bearbeiten."
            />
          </>
        )}
      </div>
    </>
  )
}
