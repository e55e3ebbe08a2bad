import type { MediaItem } from '@/common/project'

export interface MediaSelection {
  ids: readonly string[]
  /** Where a shift click extends from. */
  anchor: string | null
}

export const NO_SELECTION: MediaSelection = { ids: [], anchor: null }

/** The selection after a click, in a list as it is filtered. */
export function selectMediaItems(
  { ids, anchor }: MediaSelection,
  list: readonly MediaItem[],
  clicked: string,
  { shiftKey, ctrlKey, metaKey }: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean },
): MediaSelection {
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
  return { ids: [clicked], anchor: clicked }
}
