import { useState } from 'react'
import type { ListedProjectFolder } from '@/common/project'
import type { HomeProjectEntry } from '@/ui/projects'
import { cx, ErrorBanner, Icon, Modal, PlainButton, useTask } from '@/ui/shell/kit'
import { kindLabel } from './kinds'

interface MoveToFolderDialogProps {
  projects: readonly HomeProjectEntry[]
  folders: readonly ListedProjectFolder[]
  onMove: (folderPath: string | null) => Promise<void>
  onClose: () => void
}

export function MoveToFolderDialog({ projects, folders, onMove, onClose }: MoveToFolderDialogProps) {
  const folderOf = ({ folderId }: HomeProjectEntry) => folders.find(({ id }) => id === folderId)?.path ?? null
  const [chosen, setChosen] = useState(() => folderOf(projects[0]!))
  const { busy, error, run } = useTask()
  const choices = [
    { path: null, name: 'Kein Ordner (Startseite)', kind: '', icon: 'home' },
    ...folders.map((folder) => ({ ...folder, kind: kindLabel(folder), icon: 'folder' })),
  ]
  const move = () =>
    run(async () => {
      await onMove(chosen)
      onClose()
    })
  return (
    <Modal
      title="In Ordner verschieben"
      subtitle={projects.map(({ name }) => name).join(', ')}
      size="md-wide"
      busy={busy}
      onClose={onClose}
      confirmLabel="Verschieben"
      confirmDisabled={projects.every((project) => folderOf(project) === chosen)}
      onConfirm={move}
    >
      <ErrorBanner error={error} />
      <div role="radiogroup" aria-label="Ordner" className="flex flex-col gap-0.5">
        {choices.map(({ path, name, kind, icon }) => (
          <PlainButton
            key={path ?? ''}
            role="radio"
            aria-checked={path === chosen}
            disabled={busy}
            onClick={() => setChosen(path)}
            className={cx(
              'flex h-9 items-center gap-3 rounded-lg px-3 text-left text-[13px] transition-colors',
              path === chosen ? 'bg-accent/15 text-accent' : 'hover:bg-text/6',
            )}
          >
            <Icon name={icon} />
            <span className="min-w-0 flex-1 truncate">{name}</span>
            <span className="text-[11px] text-muted">{kind}</span>
          </PlainButton>
        ))}
      </div>
      {folders.length === 0 && (
        <p className="text-[13px] text-muted">
          Noch keine Ordner. Auf der Startseite „Neuer Ordner“ anlegen.
        </p>
      )}
    </Modal>
  )
}
