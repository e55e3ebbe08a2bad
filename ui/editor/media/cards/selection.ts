import type { MediaItem } from '@/common/project'

export interface MediaSelection {
  ids: readonly string[]
  /** Where a shift click extends from. */
  anchor: string | null
  /** It is one that somebody has clicked in the tab of its kind, with no key held. */
  clickedIn?: MediaItem['type']
}

export const NO_SELECTION: MediaSelection = { ids: [], anchor: null }

export const DESELECT_KEY = 'Ctrl+Shift+A'

/** A chosen medium is what these keys mean while it has the focus, and no clip. */
export const keysOfChosen = (selected: boolean) => ({
  'data-owns-keys': selected ? `Delete Backspace ${DESELECT_KEY}` : undefined,
})

/** The selection after a click, in a list as it is filtered. */
export function selectMediaItems(
  selection: MediaSelection,
  list: readonly MediaItem[],
  { id: clicked, type }: Pick<MediaItem, 'id' | 'type'>,
  { shiftKey, ctrlKey, metaKey }: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean },
): MediaSelection {
  // Nobody who chooses others in the next tab still sees it.
  const { ids, anchor } = (selection.clickedIn ?? type) === type ? selection : NO_SELECTION
  if (shiftKey && anchor) {
    const places = [anchor, clicked]
      .map((id) => list.findIndex((item) => item.id === id))
      .sort((a, b) => a - b)
    const range = places[0]! < 0 ? [clicked] : list.slice(places[0], places[1]! + 1).map(({ id }) => id)
    return { ids: [...new Set([...ids, ...range])], anchor }
  }
  if (ctrlKey || metaKey) {
    const isOn = ids.includes(clicked)
    return { ids: isOn ? ids.filter((id) => id !== clicked) : [...ids, clicked], anchor: clicked }
  }
  return { ids: [clicked], anchor: clicked, clickedIn: type }
}
