/*
 * Offers a context menu for a selection, with a fuller set when it holds exactly one medium. That
 * medium gets the entries of entriesOf, where a running conversion swaps the convert entry for one
 * that cancels it through giveUpCopy. Several media get a heading with their number instead.
 * Moving, removing and clearing the selection follow in both cases, and work on the whole
 * selection.
 */
import { type MediaItem, ROOT_BIN_ID } from '@/common/project'
import { parseTimeInput } from '@/common/time'
import { featuresWith } from '@/ui/editor/features'
import { askText } from '@/ui/editor/kit'
import { type EditorContextValue, useEditor } from '@/ui/editor/state'
import { ContextMenu, menuItem } from '@/ui/shell/kit'
import { deleteMedia, openInSource } from '../cards/actions'
import { convertFrameRate } from './convertFrameRate'
import { giveUpCopy } from './otherFile'

async function editSubclip({ dispatch, getState }: EditorContextValue, item: MediaItem) {
  // Fps is read from the state after the answer has come, so a rate that changed while the prompt
  // was open is respected.
  const ask = async (label: string, value: number | undefined) => {
    const text = await askText({ title: `Subclip: ${item.name}`, label, value: String(value ?? 0) })
    return parseTimeInput(text ?? '', getState().fps) ?? Number.NaN
  }
  const inPoint = await ask('New In Point (seconds):', item.subclipIn)
  // A NaN here means that no time could be read, and ends the edit without the second question.
  if (Number.isNaN(inPoint)) return
  const wished = await ask('New Out Point (seconds):', item.subclipOut ?? item.duration)
  // Cuts the out point to the medium's length: 8 wished of 5 gives 5. A missing or zero length
  // sets no limit, since the wish is then compared with itself.
  const outPoint = Math.min(wished, item.duration || wished)
  // Keeps the range forward and not empty. A NaN out point passes through Math.min and fails here.
  if (inPoint >= 0 && outPoint > inPoint)
    dispatch({ type: 'UPDATE_SUBCLIP', payload: { subclipId: item.id, inPoint, outPoint } })
}

interface MediaSelectionMenuProps {
  at: { x: number; y: number }
  items: readonly MediaItem[]
  /**
   * Gets the medium as an argument, because the menu is given a list and picks the single one
   * itself.
   */
  onInterpret: (item: MediaItem) => void
  onClose: () => void
  onClearSelection: () => void
}

/** What can be done with one medium alone. */
const entriesOf = (editor: EditorContextValue, item: MediaItem, onInterpret: (item: MediaItem) => void) => [
  menuItem('Im Quellmonitor öffnen', 'movie', () => openInSource(editor, item.id)),
  item.isSubclip &&
    menuItem('Edit Subclip (change in/out)', 'content_cut', () => void editSubclip(editor, item)),
  item.type === 'video' && menuItem('Interpret Footage', 'tune', () => onInterpret(item)),
  item.vfrConformStatus?.status === 'conforming'
    ? menuItem('Konvertierung abbrechen', 'close', () => giveUpCopy(item))
    : item.isVFR &&
      menuItem(
        'In konstante Bildrate konvertieren (VFR → CFR)',
        'speed',
        () => void convertFrameRate(editor, item),
      ),
  ...featuresWith('mediaMenu').flatMap((feature) => feature.mediaMenu(editor, item)),
  'divider' as const,
]

export function MediaSelectionMenu(props: MediaSelectionMenuProps) {
  const { at, items, onInterpret, onClose, onClearSelection } = props
  const editor = useEditor()
  const { apply, getState, openAutomateToSequence } = editor
  const [first, ...others] = items
  // Comes after useEditor, so the hook runs on each render, also with an empty selection.
  if (!first) return null
  const isOne = others.length === 0
  const ids = items.map(({ id }) => id)
  // The root bin gets no entry as a target. If no other bin exists, the divider above the bins
  // goes too.
  const bins = getState().mediaBins.filter(({ id }) => id !== ROOT_BIN_ID)
  // Returns the handler for one bin. Three selected media give three move actions, passed to apply
  // in a single call.
  const moveTo = (binId: string) => () =>
    apply(ids.map((mediaId) => ({ type: 'MOVE_MEDIA_TO_BIN', payload: { mediaId, binId } })))
  return (
    <ContextMenu
      at={at}
      label={isOne ? first.name : undefined}
      width={isOne && first.isVFR ? 360 : 240}
      onClose={onClose}
      entries={[
        ...(isOne
          ? entriesOf(editor, first, onInterpret)
          : [{ heading: `${items.length} Elemente ausgewählt` }]),
        openAutomateToSequence &&
          menuItem('Automatisch in Sequenz…', 'playlist_add', () =>
            openAutomateToSequence([...items], onClearSelection),
          ),
        bins.length > 0 && 'divider',
        ...bins.map(({ id, name }) => menuItem(`In „${name}“ verschieben`, 'drive_file_move', moveTo(id))),
        'divider',
        menuItem('Auswahl aufheben', 'deselect', onClearSelection),
        {
          label: isOne
            ? first.isSubclip
              ? 'Delete Subclip'
              : 'Entfernen'
            : `${items.length} Medien entfernen`,
          icon: 'delete',
          danger: true,
          // The selection stays when deleteMedia answers with something falsy, so the user can go
          // on with the same media.
          onSelect: async () => {
            if (await deleteMedia(editor, ids)) onClearSelection()
          },
        },
      ]}
    />
  )
}
