import { useCallback, useEffect, useState } from 'react'
import { findSavedFor, LIBRARY_CHANGED_EVENT, type SavedItem, type SaveRef } from '@/making/chat/saved'

/** What was saved from a card already, also by the button of another one. */
export function useSavedFor(ref: SaveRef | null): SavedItem | null {
  const [item, setItem] = useState<SavedItem | null>(null)
  const { kind, requestId = null, part } = ref ?? {}
  const look = useCallback(async () => {
    setItem(kind && part ? await findSavedFor({ kind, requestId, part }) : null)
  }, [kind, requestId, part])
  useEffect(() => {
    void look()
    addEventListener(LIBRARY_CHANGED_EVENT, look)
    return () => removeEventListener(LIBRARY_CHANGED_EVENT, look)
  }, [look])
  return item
}
