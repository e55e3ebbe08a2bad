import { useCallback, useEffect, useState } from 'react'
import { LIBRARY_CHANGED_EVENT, listSaved, type SavedItem } from '@/making/chat/saved'

/** What is saved, and a way to look again; null until it is known. */
export function useSavedItems(): [items: readonly SavedItem[] | null, reload: () => void] {
  const [items, setItems] = useState<readonly SavedItem[] | null>(null)
  const reload = useCallback(() => void listSaved().then(setItems), [])
  useEffect(() => {
    reload()
    addEventListener(LIBRARY_CHANGED_EVENT, reload)
    return () => removeEventListener(LIBRARY_CHANGED_EVENT, reload)
  }, [reload])
  return [items, reload]
}
