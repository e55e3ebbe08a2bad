import { useState } from 'react'
import type { ListedProjectFolder } from '@/common/project'
import { InlineNameForm } from '@/ui/projects'
import { Button, ErrorBanner, Icon, IconButton } from '@/ui/shell/kit'
import { kindLabel } from './kinds'

interface FolderBarProps {
  folder: ListedProjectFolder
  onBack: () => void
  onOpenDetails: () => void
  onRename: (name: string) => Promise<{ success: boolean }>
  onDelete: () => void
  error: string
}

export function FolderBar({ folder, onBack, onOpenDetails, onRename, onDelete, error }: FolderBarProps) {
  const [renaming, setRenaming] = useState(false)
  return (
    <section className="flex flex-col gap-2.5">
      <div className="flex h-9 items-center gap-2">
        <Button variant="ghost" className="-ml-4" title="Zurück zu allen Projekten" onClick={onBack}>
          <Icon name="arrow_back" />
          Projekte
        </Button>
        <span className="text-muted">›</span>
        {renaming ? (
          <InlineNameForm
            initial={folder.name}
            onCancel={() => setRenaming(false)}
            onSubmit={async (name) => {
              if ((await onRename(name)).success) setRenaming(false)
            }}
          />
        ) : (
          <h2 className="truncate text-sm font-semibold">{folder.name}</h2>
        )}
        <span className="text-[11px] text-muted">{kindLabel(folder)}</span>
        <div className="ml-auto flex items-center gap-1">
          <Button
            variant="secondary"
            title="Alles, was die KI über diesen Ordner wissen muss: Figuren, Welt, Kamera, Chronik"
            onClick={onOpenDetails}
          >
            Projekt-Details
          </Button>
          {!renaming && (
            <IconButton icon="edit" title="Ordner umbenennen" onClick={() => setRenaming(true)} />
          )}
          <IconButton
            icon="delete"
            title="Ordner löschen (in den Papierkorb)"
            aria-label="Ordner löschen"
            onClick={onDelete}
          />
        </div>
      </div>
      <ErrorBanner error={error} />
    </section>
  )
}
