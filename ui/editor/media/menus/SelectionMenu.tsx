/*
 * Shows a context menu for the selected media, placed where menu says. One medium is treated like
 * several here, apart from the wording. Moves go through apply as one list, and removal waits for
 * deleteMedia before it touches the selection.
 */
import { counted } from '@/common/basics'
import { type MediaItem, ROOT_BIN_ID } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { ContextMenu, menuItem } from '@/ui/shell/kit'
import { deleteMedia } from '../cards/actions'

interface MediaSelectionMenuProps {
  /**
   * Null means that the menu is closed.
   */
  menu: { x: number; y: number } | null
  items: readonly MediaItem[]
  onClose: () => void
  onClearSelection: () => void
}

export function MediaSelectionMenu({ menu, items, onClose, onClearSelection }: MediaSelectionMenuProps) {
  const editor = useEditor()
  const { apply, getState, openAutomateToSequence } = editor
  // The hook above must run before this return, or the order of hooks would differ between an open
  // and a closed menu.
  if (!menu || items.length === 0) return null
  // Leaves the root bin out of the targets.
  const bins = getState().mediaBins.filter(({ id }) => id !== ROOT_BIN_ID)
  // Binds the bin first, so each entry gets a handler that builds its actions when picked.
  const moveTo = (binId: string) => () =>
    apply(items.map(({ id }) => ({ type: 'MOVE_MEDIA_TO_BIN', payload: { mediaId: id, binId } })))
  return (
    <ContextMenu
      at={menu}
      width={224}
      onClose={onClose}
      entries={[
        { heading: `${counted(items.length, 'Element', 'Elemente')} ausgewählt` },
        openAutomateToSequence &&
          menuItem('Automatisch in Sequenz…', 'playlist_add', () =>
            openAutomateToSequence([...items], onClearSelection),
          ),
        bins.length > 0 && 'divider',
        ...bins.map(({ id, name }) => menuItem(`In „${name}“ verschieben`, 'drive_file_move', moveTo(id))),
        'divider',
        menuItem('Auswahl aufheben', 'deselect', onClearSelection),
        {
          label: items.length === 1 ? 'Entfernen' : `${items.length} Medien entfernen`,
          icon: 'delete',
          danger: true,
          onSelect: async () => {
            const isGone = await deleteMedia(
              editor,
              items.map(({ id }) => id),
            )
            // Clearing before the answer would lose the selection even if the media stay.
            if (isGone) onClearSelection()
          },
        },
      ]}
    />
  )
}
