import { type MouseEvent, useEffect, useRef } from 'react'
import type { MediaItem } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { addMediaToTimeline } from './actions'

/** A click waits so long for a second one that would open the medium instead. */
const DOUBLE_CLICK_MS = 250

export interface MediaClicks {
  item: MediaItem
  onSelect: (item: MediaItem, event: MouseEvent) => void
  onActivate: (item: MediaItem, event: { shiftKey: boolean }) => void
}

/** A click lays a medium into the film, two open it in the source monitor; with a key held it is chosen. */
export function useMediaClicks({ item, onSelect, onActivate }: MediaClicks) {
  const editor = useEditor()
  const pending = useRef(0)
  useEffect(() => () => clearTimeout(pending.current), [])
  return {
    onClick(event: MouseEvent) {
      if (event.ctrlKey || event.metaKey || event.shiftKey) return onSelect(item, event)
      const add = () => addMediaToTimeline(editor, item.id)
      if (event.detail === 0) add()
      else if (event.detail === 1) pending.current = window.setTimeout(add, DOUBLE_CLICK_MS)
    },
    onDoubleClick(event: MouseEvent) {
      clearTimeout(pending.current)
      onActivate(item, event)
    },
  }
}
