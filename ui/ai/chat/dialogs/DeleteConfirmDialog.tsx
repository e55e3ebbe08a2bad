import { Button, DialogFooter, Icon, Modal } from '@/ui/shell/kit'

interface DeleteConfirmDialogProps {
  projectCount?: number
  onClose: () => void
  onConfirm: () => void
  title?: string
  body?: string
  detail?: string
}

export function DeleteConfirmDialog(props: DeleteConfirmDialogProps) {
  const { projectCount = 1, onClose, onConfirm } = props
  const isOne = projectCount === 1
  const who = isOne ? 'Dieses Projekt' : `${projectCount} Projekte`
  return (
    <Modal
      title={props.title ?? (isOne ? 'Projekt löschen' : 'Projekte löschen')}
      icon="delete"
      iconClassName="text-error"
      size="md"
      onClose={onClose}
      footer={
        <DialogFooter>
          <Button variant="ghost" size="md" onClick={onClose}>
            Abbrechen
          </Button>
          <Button variant="danger" size="md" onClick={onConfirm}>
            Löschen
          </Button>
        </DialogFooter>
      }
    >
      <div className="flex gap-3 text-[13px]">
        <Icon name="warning" size={20} className="shrink-0 text-warning" />
        <div className="flex min-w-0 flex-col gap-1">
          <p className="font-medium wrap-anywhere">{props.body ?? `${who} wirklich löschen?`}</p>
          <p className="text-muted">{props.detail ?? 'Diese Aktion kann nicht rückgängig gemacht werden.'}</p>
        </div>
      </div>
    </Modal>
  )
}
