import { useCallback, useEffect, useState } from 'react'
import { messageOf } from '@/common/basics'
import type { TrashedProject } from '@/common/project'
import { type HandlerResult, orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { finishOpenDeletions } from '@/ui/projects'
import { Button, EmptyState, ErrorBanner, Icon, IconButton, Modal, Spinner, useTask } from '@/ui/shell/kit'

const trash = () => desktop().projectAPI.trash
const WHEN = new Intl.DateTimeFormat('de-DE', { dateStyle: 'medium', timeStyle: 'short' })

/** Deleted projects and folders, which stay for thirty days. */
export function TrashDialog({ onClose, onRestored }: { onClose: () => void; onRestored: () => void }) {
  const [entries, setEntries] = useState<TrashedProject[] | null>(null)
  const [busy, setBusy] = useState('')
  const { error, setError, run } = useTask()
  /** Asked about once more: there is no way back. */
  const [doomed, setDoomed] = useState('')
  const load = useCallback(async () => setEntries(orThrow(await trash().list()).projects), [])
  useEffect(() => {
    finishOpenDeletions()
      .then(load)
      .catch((failure) => setError(messageOf(failure)))
  }, [load, setError])

  const change = async (entryName: string, work: Promise<HandlerResult>, onDone?: () => void) => {
    setBusy(entryName)
    await run(async () => {
      orThrow(await work)
      onDone?.()
    })
    await load().catch((failure) => setError(messageOf(failure)))
    setDoomed('')
    setBusy('')
  }
  const destroy = ({ entryName }: TrashedProject) => change(entryName, trash().purge({ entryName }))

  return (
    <Modal title="Papierkorb" subtitle="Bleibt 30 Tage" icon="delete_sweep" size="lg" onClose={onClose}>
      <ErrorBanner error={error} onDismiss={() => setError('')} />
      {!entries && !error && <Spinner />}
      {entries?.length === 0 && <EmptyState icon="delete" message="Der Papierkorb ist leer." />}
      {entries && entries.length > 0 && (
        <ul className="flex flex-col">
          {entries.map((entry) => (
            <li
              key={entry.entryName}
              className="flex items-center gap-3 border-b border-line py-2 last:border-0"
            >
              <Icon name={entry.project_id ? 'movie' : 'folder'} size={20} className="text-muted" />
              <span className="flex min-w-0 flex-1 flex-col">
                <span className="truncate text-[13px]" title={entry.name}>
                  {entry.name}
                </span>
                <span className="text-[11px] text-muted">{WHEN.format(entry.trashedAt)}</span>
              </span>
              {doomed === entry.entryName ? (
                <Button variant="danger" disabled={busy !== ''} onClick={() => void destroy(entry)}>
                  Endgültig löschen
                </Button>
              ) : (
                <IconButton
                  icon="delete_forever"
                  title="Endgültig löschen"
                  disabled={busy !== ''}
                  onClick={() => setDoomed(entry.entryName)}
                />
              )}
              <Button
                variant="secondary"
                loading={busy === entry.entryName}
                disabled={busy !== ''}
                onClick={() => void change(entry.entryName, trash().restore(entry.entryName), onRestored)}
              >
                Wiederherstellen
              </Button>
            </li>
          ))}
        </ul>
      )}
    </Modal>
  )
}
