import type { HomeProjectEntry } from '@/ui/projects'

/** What the cards hand back to the home page. */
export interface ProjectHandlers {
  onSelect: (id: string, toggle: boolean) => void
  onOpen: (id: string) => void
  onDuplicate: (id: string) => void
  onRename: (id: string, name: string) => void
  onDelete: (id: string) => void
  onSetThumbnail: (id: string, dataUrl: string) => void
  onMoveToFolder?: (entry: HomeProjectEntry) => void
}

export interface CardAction {
  id: string
  icon: string
  label: string
  danger?: boolean
  onClick: () => void
}

const canMove = (entry: HomeProjectEntry, handlers: ProjectHandlers) =>
  Boolean(handlers.onMoveToFolder && entry.path && !entry.cloudOnly)

/** Everything a card offers, in the order of its menu. */
export function cardActions(
  entry: HomeProjectEntry,
  handlers: ProjectHandlers,
  { startRenaming, pickPicture }: { startRenaming: () => void; pickPicture: () => void },
): CardAction[] {
  // What only the cloud has can't be changed before it is here: it would be the list that changes.
  const ofThisDisk: CardAction[] = [
    { id: 'rename', icon: 'edit', label: 'Umbenennen', onClick: startRenaming },
    {
      id: 'duplicate',
      icon: 'content_copy',
      label: 'Duplizieren',
      onClick: () => handlers.onDuplicate(entry.id),
    },
    { id: 'thumbnail', icon: 'image', label: 'Thumbnail hochladen', onClick: pickPicture },
  ]
  return [
    ...(entry.cloudOnly || entry.ai ? [] : ofThisDisk),
    ...(canMove(entry, handlers)
      ? [
          {
            id: 'move',
            icon: 'drive_file_move',
            label: 'In Ordner verschieben',
            onClick: () => handlers.onMoveToFolder!(entry),
          },
        ]
      : []),
    {
      id: 'delete',
      icon: 'delete',
      label: 'Löschen',
      danger: true,
      onClick: () => handlers.onDelete(entry.id),
    },
  ]
}

const LIST_ORDER = ['thumbnail', 'duplicate', 'move', 'rename', 'delete']

/** The same in the order of the list's buttons. */
export const inListOrder = (actions: readonly CardAction[]): CardAction[] =>
  [...actions].sort((one, other) => LIST_ORDER.indexOf(one.id) - LIST_ORDER.indexOf(other.id))
