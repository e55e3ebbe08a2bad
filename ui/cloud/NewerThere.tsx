/*
 * Asks which state of a project counts when the cloud has a newer one. The dialog opens by itself,
 * and each of its two buttons runs one decision from a module that is loaded only then. Closing
 * the dialog decides nothing: it leaves a small button that opens it again.
 */
import { useState } from 'react'
import { inWords } from '@/common/reasons'
import { useEditor } from '@/ui/editor/state'
import { Button, DialogFooter, ErrorBanner, Icon, Modal, SmallButton, useTask } from '@/ui/shell/kit'

const WHEN = new Intl.DateTimeFormat('de-DE', { dateStyle: 'medium', timeStyle: 'short' })
const LABEL = 'Neuerer Stand in der Cloud'

/** Two computers have changed one project: nothing is sent until the user has said what counts. */
export function NewerThere({ projectId, at }: { projectId: string; at: number }) {
  const editor = useEditor()
  const [isOpen, setOpen] = useState(true)
  // Remembers which button was pressed, so only that one shows the spinner while both are
  // disabled.
  const [choice, setChoice] = useState('')
  const { busy, error, setError, run } = useTask(inWords)
  // Returns a handler instead of acting, so it can be called while rendering. The names of the
  // choices must match the exports of './newer', since they select the function.
  const decide = (choice: 'takeNewer' | 'keepBoth') => () => {
    setChoice(choice)
    void run(async () => {
      const decisions = await import('./newer')
      await decisions[choice](editor, projectId)
      // Reached only when the decision went through; after a failure the dialog stays open.
      setOpen(false)
    })
  }
  // Also shown after a decision, for as long as the parent still reports a newer state.
  if (!isOpen)
    return (
      <SmallButton variant="ghost" className="whitespace-nowrap text-warning!" onClick={() => setOpen(true)}>
        <Icon name="cloud_sync" size={14} />
        {LABEL}
      </SmallButton>
    )
  return (
    <Modal
      title={LABEL}
      icon="cloud_sync"
      dismissible={!busy}
      busy={busy}
      unasked
      onClose={() => setOpen(false)}
      footer={
        <DialogFooter>
          <Button
            variant="secondary"
            loading={busy && choice === 'keepBoth'}
            disabled={busy}
            onClick={decide('keepBoth')}
          >
            Beide behalten
          </Button>
          <Button loading={busy && choice === 'takeNewer'} disabled={busy} onClick={decide('takeNewer')}>
            Neueren Stand übernehmen
          </Button>
        </DialogFooter>
      }
    >
      <ErrorBanner error={error} onDismiss={() => setError('')} />
      <p className="text-[13px]">
        Dieses Projekt wurde auf einem anderen Computer geändert, zuletzt am {WHEN.format(at)}. Bis du dich
        entscheidest, bleibt dort und hier alles, wie es ist.
      </p>
      <p className="mt-2 text-[13px] text-muted">
        Übernimmst du den neueren Stand, liegt der von diesem Computer als Sicherung im Projektordner unter
        „timeline/history“. Behältst du beide, wird der andere ein eigenes Projekt.
      </p>
    </Modal>
  )
}
