/*
 * Brings the card of a highlighted medium into view and rings it for a while. Once the editor
 * state names a medium, `list` is called with it, one timer finds and marks its card, and a later
 * one clears the highlight, whereupon the cleanup removes the ring.
 */
import { useEffect } from 'react'
import type { MediaItem } from '@/common/project'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { scrollsBy } from '@/ui/shell/kit'

const FIND_AFTER_MS = 100
const SHOWN_MS = 2000
const HIGHLIGHT = ['ring-2', 'ring-warning', 'rounded-lg']

/** Scrolls to a medium that another part of the editor asks to see, once it is on the list. */
export function useReveal(list: (item: MediaItem) => void) {
  const { dispatch, getState } = useEditor()
  const mediaId = useEditorSelector((state) => state.highlightedMediaId)
  // `list` must keep its identity between renders: a new function restarts both timers while a
  // medium is highlighted.
  useEffect(() => {
    if (!mediaId) return
    const item = getState().media.find(({ id }) => id === mediaId)
    if (item) list(item)
    let card: Element | null = null
    // The pause gives React time to render the card that `list` may just have brought up. If there
    // is still none, nothing is scrolled or marked.
    const find = setTimeout(() => {
      card = document.querySelector(`[data-media-id="${CSS.escape(mediaId)}"]`)
      card?.scrollIntoView({ behavior: scrollsBy(), block: 'center' })
      card?.classList.add(...HIGHLIGHT)
    }, FIND_AFTER_MS)
    const clear = setTimeout(() => dispatch({ type: 'CLEAR_HIGHLIGHT_MEDIA' }), FIND_AFTER_MS + SHOWN_MS)
    return () => {
      clearTimeout(find)
      clearTimeout(clear)
      card?.classList.remove(...HIGHLIGHT)
    }
  }, [mediaId, dispatch, getState, list])
}
