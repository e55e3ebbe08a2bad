import { useState } from 'react'
import { KIND_LABEL, type SavedItem, tellLibraryChanged } from '@/making/chat/saved'
import { TextEntry } from '@/ui/editor/kit'
import { projectList } from '@/ui/projects'
import { Icon, SmallButton, SmallIconButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { DeleteConfirmDialog } from '../dialogs'
import { isInUse } from './inUse'
import { SavedItemDialog } from './SavedItemDialog'

const WHEN = new Intl.DateTimeFormat('de-DE', { dateStyle: 'medium', timeStyle: 'short' })
const library = () => globalThis.desktopApi!.library

function Name({ item: { id, name } }: { item: SavedItem }) {
  const [isTyping, setTyping] = useState(false)
  const rename = async (next: string) => {
    const answer = await library().rename(id, next)
    if (!answer.success) globalToast.error(`Umbenennen fehlgeschlagen: ${answer.error}`)
    tellLibraryChanged()
  }
  if (isTyping)
    return (
      <TextEntry
        initial={name}
        label="Name"
        onCommit={(next) => void rename(next)}
        onClose={() => setTyping(false)}
        className="h-7 w-full px-2 text-xs"
      />
    )
  return (
    <div className="flex items-center gap-1">
      <h3 className="min-w-0 flex-1 truncate text-[13px] font-semibold" title={name}>
        {name}
      </h3>
      <SmallIconButton icon="edit" title="Umbenennen" onClick={() => setTyping(true)} />
    </div>
  )
}

/** Projects move into folders; this one is known by its id. */
const placeOf = ({ id, path }: NonNullable<SavedItem['project']>): string =>
  projectList.get().projects.find((project) => project.id === id)?.path ?? path

interface SavedItemCardProps {
  item: SavedItem
  onUse: (item: SavedItem) => void
  onOpenProject: (path: string) => void
}

export function SavedItemCard({ item, onUse, onOpenProject }: SavedItemCardProps) {
  const [isOpen, setOpen] = useState(false)
  const [isDeleting, setDeleting] = useState(false)
  const { kind, name, thumbnail, files, project, createdAt } = item
  const videos = files.filter(({ role }) => role === 'video' || role === 'target_video')
  const facts = [WHEN.format(new Date(createdAt)), videos.map(({ fileName }) => fileName).join(', ')]
  const made = files.find(({ role }) => role === 'edited_video')
  const remove = async () => {
    setDeleting(false)
    if (await isInUse(item))
      return globalToast.error('Ein Lauf arbeitet noch damit. Warte, bis er fertig ist.')
    const answer = await library().delete(item.id)
    if (!answer.success) globalToast.error(`Löschen fehlgeschlagen: ${answer.error}`)
    tellLibraryChanged()
  }
  return (
    <article aria-label={name} className="overflow-hidden rounded-xl border border-line bg-surface-2">
      <div className="flex aspect-video items-center justify-center bg-surface text-muted">
        {thumbnail ? (
          <img src={thumbnail} alt="" className="size-full object-cover" />
        ) : (
          <Icon name="movie" size={32} />
        )}
      </div>
      <div className="flex flex-col gap-2 p-3">
        <div>
          <Name item={item} />
          <p className="text-accent text-xs">{KIND_LABEL[kind]}</p>
          <p className="truncate text-muted text-xs">{facts.filter(Boolean).join(' · ')}</p>
        </div>
        <div className="flex flex-wrap items-center gap-1">
          <SmallButton variant="primary" onClick={() => onUse(item)}>
            <Icon name="play_arrow" size={16} />
            Im Pro-Chat verwenden
          </SmallButton>
          {project?.path && (
            <SmallButton variant="ghost" onClick={() => onOpenProject(placeOf(project))}>
              Projekt öffnen
            </SmallButton>
          )}
          {made && (
            <SmallButton variant="ghost" title={made.path} onClick={() => setOpen(true)}>
              Fertiges Video
            </SmallButton>
          )}
          <SmallButton variant="ghost" onClick={() => setOpen(true)}>
            Inhalt
          </SmallButton>
          <SmallIconButton
            icon="delete"
            iconSize={16}
            title="Löschen"
            className="ml-auto"
            onClick={() => setDeleting(true)}
          />
        </div>
      </div>
      {isOpen && <SavedItemDialog item={item} onClose={() => setOpen(false)} />}
      {isDeleting && (
        <DeleteConfirmDialog
          title="Gespeichertes löschen"
          body={`„${name}“ endgültig löschen?`}
          detail="Die gespeicherten Videos dazu werden mit gelöscht."
          onClose={() => setDeleting(false)}
          onConfirm={() => void remove()}
        />
      )}
    </article>
  )
}
