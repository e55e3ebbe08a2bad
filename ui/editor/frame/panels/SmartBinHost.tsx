/*
 * Ties the smart bin dialog to the editor: it gets the bin being edited, or null for a new one,
 * and the same test decides whether saving dispatches an update or a creation before the dialog
 * closes.
 */
import { SmartBinDialog, type SmartBinRecord } from '@/ui/editor/media'
import { useDispatch, useEditorView } from '@/ui/editor/state'
import type { DialogProps } from './registry'

export function SmartBinHost({ onClose }: DialogProps) {
  const dispatch = useDispatch()
  const existing = useEditorView((view) => view.editingSmartBin) as SmartBinRecord | null
  return (
    <SmartBinDialog
      existingBin={existing}
      onClose={onClose}
      onSave={(bin) => {
        dispatch({ type: existing ? 'UPDATE_SMART_BIN' : 'CREATE_SMART_BIN', payload: bin })
        onClose()
      }}
    />
  )
}
