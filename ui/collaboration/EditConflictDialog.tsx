import type { DialogProps } from '@/ui/editor/features'
import { useEditorSelector } from '@/ui/editor/state'
import { DialogActions, Icon, Modal } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { currentSession } from './current'
import type { CollabConflict } from './service'

interface EditConflictDialogProps {
  conflict: CollabConflict | null
  onResolve: (choice: 'keep-local' | 'accept-remote') => void
  onDismiss: () => void
}

/** Two people changed the same thing at once: one of both edits can stay. */
export function EditConflictDialog({ conflict, onResolve, onDismiss }: EditConflictDialogProps) {
  if (!conflict) return null
  const { description, remoteOperation } = conflict
  return (
    <Modal
      title="Bearbeitungskonflikt"
      width={420}
      unasked
      onClose={onDismiss}
      footer={
        <div className="flex flex-wrap justify-end gap-2 border-line border-t px-5 py-3">
          <DialogActions
            cancelLabel="Meine Version behalten"
            onCancel={() => onResolve('keep-local')}
            confirmLabel="Remote-Version akzeptieren"
            onConfirm={() => onResolve('accept-remote')}
          />
        </div>
      }
    >
      <p className="flex items-start gap-2 text-[13px]">
        <Icon name="warning" size={20} className="text-warning" />
        <span className="whitespace-pre-line">{description}</span>
      </p>
      <div className="mt-3 rounded-lg bg-text/5 px-3 py-2 text-xs">
        <p className="text-muted">Remote-Operation</p>
        <p>
          <code className="font-mono">{remoteOperation.type}</code> von {remoteOperation.userName}
        </p>
      </div>
    </Modal>
  )
}

export function EditConflictHost({ onClose }: DialogProps) {
  const conflict = useEditorSelector((state) => (state.conflictInfo ?? null) as CollabConflict | null)
  const resolve = (choice: 'keep-local' | 'accept-remote') => {
    if (conflict) currentSession.get()?.resolve(choice)
    onClose()
  }
  return (
    <EditConflictDialog
      conflict={conflict}
      onResolve={resolve}
      onDismiss={() => {
        resolve('accept-remote')
        globalToast.info('Es gilt die Version der anderen.')
      }}
    />
  )
}
