import { useState } from 'react'
import { counted } from '@/common/basics'
import type { ListedProjectFolder } from '@/common/project'
import { InlineNameForm } from '@/ui/projects'
import {
  Button,
  choicesOf,
  ErrorBanner,
  Icon,
  IconButton,
  PlainButton,
  SegmentedControl,
} from '@/ui/shell/kit'
import { KINDS, kindLabel } from './kinds'
import { TrashDialog } from './TrashDialog'

type Kind = keyof typeof KINDS

interface FolderListProps {
  folders: readonly ListedProjectFolder[]
  onOpen: (folder: ListedProjectFolder) => void
  onCreate: (name: string, options: { kind: Kind }) => Promise<{ success: boolean }>
  error: string
  /** Something has come back from the trash. */
  onRestored: () => void
}

export function FolderList({ folders, onOpen, onCreate, error, onRestored }: FolderListProps) {
  const [creating, setCreating] = useState(false)
  const [kind, setKind] = useState<Kind>('series')
  const [showTrash, setShowTrash] = useState(false)
  return (
    <section className="flex flex-col gap-2.5">
      <div className="flex h-9 items-center gap-2">
        <h2 className="text-sm font-semibold">Projektordner</h2>
        <span className="text-[13px] text-muted tabular-nums">{folders.length}</span>
        <div className="ml-auto flex items-center gap-1.5">
          {creating ? (
            <>
              <span title="Serie: Folgen mit festen Figuren. Schnittstil: Videos im selben Stil.">
                <SegmentedControl
                  ariaLabel="Art des Ordners"
                  value={kind}
                  options={choicesOf(KINDS)}
                  onChange={setKind}
                />
              </span>
              <InlineNameForm
                placeholder="Name des Ordners"
                onCancel={() => setCreating(false)}
                onSubmit={async (name) => {
                  if ((await onCreate(name, { kind })).success) setCreating(false)
                }}
              />
            </>
          ) : (
            <Button
              variant="ghost"
              title="Neuen Projektordner anlegen — z. B. für die Folgen einer Serie"
              onClick={() => setCreating(true)}
            >
              <Icon name="create_new_folder" />
              Neuer Ordner
            </Button>
          )}
          <IconButton icon="delete_sweep" title="Papierkorb" onClick={() => setShowTrash(true)} />
        </div>
      </div>
      <ErrorBanner error={error} />
      {folders.length > 0 && (
        <div className="grid grid-cols-[repeat(auto-fill,minmax(232px,1fr))] gap-2">
          {folders.map((folder) => (
            <FolderTile key={folder.path} folder={folder} onOpen={() => onOpen(folder)} />
          ))}
        </div>
      )}
      {showTrash && <TrashDialog onClose={() => setShowTrash(false)} onRestored={onRestored} />}
    </section>
  )
}

function FolderTile({ folder, onOpen }: { folder: ListedProjectFolder; onOpen: () => void }) {
  const { name, projectCount, hasDetails } = folder
  const count = counted(projectCount, 'Projekt', 'Projekte')
  return (
    <PlainButton
      title={`${name} öffnen`}
      onClick={onOpen}
      className="flex h-14 min-w-0 items-center gap-3 rounded-xl border border-line px-3.5 text-left transition-colors hover:bg-text/5"
    >
      <Icon name="folder" size={22} className="text-muted" />
      <span className="flex min-w-0 flex-col">
        <span className="truncate text-[13px] font-medium">{name}</span>
        <span className="truncate text-[11px] text-muted">
          {[kindLabel(folder) || 'Ordner', count, hasDetails && 'Details'].filter(Boolean).join(' · ')}
        </span>
      </span>
    </PlainButton>
  )
}
