/*
 * Reads the smart bin under edit from the editor view and renders SmartBinDialog with it, passing
 * on the close callback.
 */
import type { DialogProps } from '@/ui/editor/features'
import { useDispatch, useEditorView } from '@/ui/editor/state'
import { SmartBinDialog } from './SmartBinDialog'
import type { SmartBinRecord } from './smartBins'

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
