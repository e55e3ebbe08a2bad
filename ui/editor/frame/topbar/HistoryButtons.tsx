/*
 * Draws the undo and redo buttons, which call the editor's own undo and redo. Whether each can be
 * pressed comes from the view, not from the editor state.
 */
import { useEditor, useEditorView } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { IconButton } from '@/ui/shell/kit'

/** One step back, one step forth. */
export function HistoryButtons({ size, redoName = 'Wiederholen' }: { size?: 'xs'; redoName?: string }) {
  const { undo, redo } = useEditor()
  // Each flag is selected by itself, so the buttons follow these two booleans and not every change
  // of the view.
  const canUndo = useEditorView((view) => view.canUndo)
  const canRedo = useEditorView((view) => view.canRedo)
  const withKey = useWithKey()
  return (
    <>
      <IconButton
        icon="undo"
        size={size}
        title={withKey('Rückgängig', 'edit.undo')}
        disabled={!canUndo}
        onClick={undo}
      />
      <IconButton
        icon="redo"
        size={size}
        title={withKey(redoName, 'edit.redo')}
        disabled={!canRedo}
        onClick={redo}
      />
    </>
  )
}
