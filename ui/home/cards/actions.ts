import type { HomeProjectEntry } from '@/ui/projects'
import { type MenuItem, menuItem } from '@/ui/shell/kit'

/** What the cards hand back to the home page. */
export interface ProjectHandlers {
  onSelect: (id: string, toggle: boolean) => void
  onOpen: (id: string) => void
  onRename: (id: string, name: string) => void
  /** These mean all that are chosen with it. */
  onDuplicate: (id: string) => void
  onDelete: (id: string) => void
  onMoveToFolder?: (id: string) => void
  onSetThumbnail: (id: string, dataUrl: string) => void
}

export type CardAction = MenuItem & { id: string }

/** Everything a card offers, in the order of its menu. */
export function cardActions(
  entry: HomeProjectEntry,
  handlers: ProjectHandlers,
  { startRenaming, pickPicture }: { startRenaming: () => void; pickPicture: () => void },
  chosenCount = 1,
): CardAction[] {
  const all = (label: string) => (chosenCount > 1 ? `${label} (${chosenCount} Projekte)` : label)
  // What only the cloud has can't be changed before it is here: it would be the list that changes.
  const ofThisDisk = [
    { id: 'rename', ...menuItem('Umbenennen', 'edit', startRenaming) },
    {
      id: 'duplicate',
      ...menuItem(all('Duplizieren'), 'content_copy', () => handlers.onDuplicate(entry.id)),
    },
    { id: 'thumbnail', ...menuItem('Thumbnail hochladen', 'image', pickPicture) },
  ]
  const move = () => handlers.onMoveToFolder?.(entry.id)
  return [
    ...(entry.cloudOnly || entry.ai ? [] : ofThisDisk),
    ...(handlers.onMoveToFolder && entry.path && !entry.cloudOnly
      ? [{ id: 'move', ...menuItem(all('In Ordner verschieben'), 'drive_file_move', move) }]
      : []),
    { id: 'delete', ...menuItem(all('Löschen'), 'delete', () => handlers.onDelete(entry.id)), danger: true },
  ]
}

const LIST_ORDER = ['thumbnail', 'duplicate', 'move', 'rename', 'delete']

/** The same in the order of the list's buttons. */
export const inListOrder = (actions: readonly CardAction[]): CardAction[] =>
  [...actions].sort((one, other) => LIST_ORDER.indexOf(one.id) - LIST_ORDER.indexOf(other.id))
