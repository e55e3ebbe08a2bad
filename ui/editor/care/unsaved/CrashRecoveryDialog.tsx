import { messageOf } from '@/common/basics'
import type { DialogProps } from '@/ui/editor/features'
import { useEditor, useStoreSelector } from '@/ui/editor/state'
import { Button, DialogFooter, Modal, useTask } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { forgetWork, foundWork, recoverWork } from './journal'

const Fact = ({ label, value }: { label: string; value: string }) => (
  <div className="flex justify-between gap-4 py-1">
    <dt className="text-muted">{label}</dt>
    <dd>{value}</dd>
  </div>
)

/** Asks what shall become of work that the last run could not save. */
export function CrashRecoveryDialog({ onClose }: DialogProps) {
  const editor = useEditor()
  const work = useStoreSelector(foundWork)
  const { busy, run } = useTask((error) => {
    console.error('[CrashRecovery] Restoring failed:', error)
    globalToast.error(`Die Änderungen konnten nicht wiederhergestellt werden: ${messageOf(error)}`)
    return ''
  })
  if (!work) return null
  const { entries, keptOther } = work
  const last = entries.at(-1)?.timestamp
  const recover = () =>
    run(async () => {
      await recoverWork(editor, work)
      onClose()
    })
  const discard = () => {
    onClose()
    void forgetWork(editor)
  }
  return (
    <Modal
      title="Projekt wiederherstellen"
      icon="alertTriangle"
      iconClassName="text-warning"
      width={480}
      dismissible={false}
      busy={busy}
      footer={
        <DialogFooter>
          <Button variant="ghost" disabled={busy} onClick={discard}>
            Änderungen verwerfen
          </Button>
          {/* Enter must not throw the work away. */}
          <Button data-autofocus="" disabled={busy} onClick={() => void recover()}>
            {busy ? 'Wird wiederhergestellt…' : 'Wiederherstellen'}
          </Button>
        </DialogFooter>
      }
    >
      <p className="text-[13px]">
        Die App wurde unerwartet beendet. Es wurden ungespeicherte Änderungen gefunden.
      </p>
      <dl className="mt-3 rounded-lg bg-surface-2 px-3 py-1 text-xs">
        <Fact label="Nicht gespeicherte Schritte" value={String(entries.length)} />
        <Fact
          label="Letzte Bearbeitung"
          value={last ? new Date(last).toLocaleString('de-DE') : 'Unbekannt'}
        />
      </dl>
      {keptOther && (
        <p className="mt-3 text-xs text-warning">
          Seitdem wurde an einem anderen Computer weitergearbeitet. Stellst du deine Änderungen wieder her,
          bleibt der andere Stand als Sicherung im Projekt.
        </p>
      )}
    </Modal>
  )
}
