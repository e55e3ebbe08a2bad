/*
 * Builds the context menu of a single medium from its current state. Its subclip flag, type and
 * variable frame rate decide which entries appear, and entries from features come last.
 * Interpreting is left to the caller through onInterpret, whereas the other entries built here
 * work on the editor directly.
 */
import type { MediaItem } from '@/common/project'
import { parseTimeInput } from '@/common/time'
import { featuresWith } from '@/ui/editor/features'
import { askText } from '@/ui/editor/kit'
import { type EditorContextValue, useEditor } from '@/ui/editor/state'
import { ContextMenu, type MenuEntry, menuItem } from '@/ui/shell/kit'
import { deleteMedia, openInSource } from '../cards/actions'
import { convertFrameRate } from './convertFrameRate'

async function editSubclip({ dispatch, getState }: EditorContextValue, item: MediaItem) {
  const ask = async (label: string, value: number | undefined) => {
    const text = await askText({ title: `Subclip: ${item.name}`, label, value: String(value ?? 0) })
    // An input that gives no time becomes NaN, so both questions can be judged with plain number
    // checks.
    return parseTimeInput(text ?? '', getState().fps) ?? Number.NaN
  }
  const inPoint = await ask('New In Point (seconds):', item.subclipIn)
  // Stops before the second question is asked.
  if (Number.isNaN(inPoint)) return
  const wished = await ask('New Out Point (seconds):', item.subclipOut ?? item.duration)
  // An out point behind the end is pulled back: 12 wished of a medium of 10 gives 10. With a
  // duration of 0 or none, the wish stands as it is.
  const outPoint = Math.min(wished, item.duration || wished)
  // NaN fails every comparison, so an unusable out point changes nothing either. Equal points,
  // such as 4 and 4, are refused too.
  if (inPoint >= 0 && outPoint > inPoint)
    dispatch({ type: 'UPDATE_SUBCLIP', payload: { subclipId: item.id, inPoint, outPoint } })
}

interface MediaMenuProps {
  at: { x: number; y: number }
  item: MediaItem
  onInterpret: () => void
  onClose: () => void
}

/** What can be done with one medium. */
export function MediaMenu({ at, item, onInterpret, onClose }: MediaMenuProps) {
  const editor = useEditor()
  // Conditions that don't hold leave a falsy value in the list instead of an entry.
  const entries: MenuEntry[] = [
    menuItem('Im Quellmonitor öffnen', 'movie', () => openInSource(editor, item.id)),
    item.isSubclip &&
      menuItem('Edit Subclip (change in/out)', 'content_cut', () => void editSubclip(editor, item)),
    item.isSubclip && {
      label: 'Delete Subclip',
      icon: 'delete',
      danger: true,
      onSelect: () => void deleteMedia(editor, [item.id]),
    },
    item.type === 'video' && menuItem('Interpret Footage', 'tune', onInterpret),
    item.isVFR &&
      Boolean(globalThis.desktopApi) &&
      menuItem(
        'In konstante Bildrate konvertieren (VFR → CFR)',
        'speed',
        () => void convertFrameRate(editor, item),
      ),
    ...featuresWith('mediaMenu').flatMap((feature) => feature.mediaMenu(editor, item)),
  ]
  return (
    <ContextMenu
      at={at}
      entries={entries}
      onClose={onClose}
      label={item.name}
      width={item.isVFR ? 360 : 240}
    />
  )
}
