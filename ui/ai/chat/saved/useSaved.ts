import { useCallback, useEffect, useState } from 'react'
import {
  findSavedFor,
  LIBRARY_CHANGED_EVENT,
  listSaved,
  type SavedItem,
  type SaveRef,
} from '@/making/chat/saved'

/** What `find` finds among the saved, also after it has changed, and a way to look again; null until it is known. */
function useFound<Found>(find: () => Promise<Found>): [found: Found | null, look: () => void] {
  const [found, setFound] = useState<Found | null>(null)
  const look = useCallback(() => void find().then(setFound), [find])
  useEffect(() => {
    look()
    addEventListener(LIBRARY_CHANGED_EVENT, look)
    return () => removeEventListener(LIBRARY_CHANGED_EVENT, look)
  }, [look])
  return [found, look]
}

export const useSavedItems = () => useFound<readonly SavedItem[]>(listSaved)

/** What was saved from a card already, also by the button of another one. */
export function useSavedFor(ref: SaveRef | null): SavedItem | null {
  const { kind, requestId = null, part } = ref ?? {}
  const find = useCallback(
    async () => (kind && part ? findSavedFor({ kind, requestId, part }) : null),
    [kind, requestId, part],
  )
  return useFound(find)[0]
}
