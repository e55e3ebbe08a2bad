/*
 * Asks for a name and packs the selected clips that may be edited into a composition. The
 * selection is followed live, so locking or deselecting clips while the dialog is open changes the
 * count, and with none left a hint takes the form's place.
 */
import { withoutHeld } from '@/common/editing'
import { freeNameAmong } from '@/common/names'
import { selectedClipIdsOf } from '@/common/project'
import { shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { EmptyState, Modal } from '@/ui/shell/kit'
import { PreComposeDialog } from './LayerDialogs'
import { precomposeClips } from './precompose'

export function PreComposeSelection({ onClose }: DialogProps) {
  const editor = useEditor()
  // `shallowEqual` compares the ids one by one, so a new array with the same ids causes no new
  // render.
  const clipIds = useEditorSelector((state) => withoutHeld(state, selectedClipIdsOf(state), 0), shallowEqual)
  if (!clipIds.length)
    return (
      <Modal title="Pre-compose" icon="layers" width={340} onClose={onClose}>
        <EmptyState icon="layers" message="Keine Clips ausgewählt">
          <p className="mt-1 text-xs">Wähle in der Timeline Clips aus, die nicht gesperrt sind.</p>
        </EmptyState>
      </Modal>
    )
  return (
    <PreComposeDialog
      clipCount={clipIds.length}
      usualName={freeNameAmong(editor.getState().compositions, 'Pre-comp')}
      onCancel={onClose}
      onConfirm={({ name }) => {
        // Edit first, then close: `clipIds` still holds what the title counted.
        precomposeClips(editor, clipIds, name)
        onClose()
      }}
    />
  )
}
