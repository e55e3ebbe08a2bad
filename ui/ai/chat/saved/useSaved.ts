import { useCallback, useEffect, useState } from 'react'
import { inWords } from '@/common/reasons'
import {
  findSavedFor,
  LIBRARY_CHANGED_EVENT,
  listSaved,
  type SavedItem,
  type SaveRef,
} from '@/making/chat/saved'
import { useTask } from '@/ui/shell/kit'
import { saveNow } from './saveNow'

/** What `find` finds among the saved, also after it has changed; null until it is known. */
function useFound<Found>(find: () => Promise<Found>): Found | null {
  const [found, setFound] = useState<Found | null>(null)
  useEffect(() => {
    const look = () => void find().then(setFound)
    look()
    addEventListener(LIBRARY_CHANGED_EVENT, look)
    return () => removeEventListener(LIBRARY_CHANGED_EVENT, look)
  }, [find])
  return found
}

export const useSavedItems = () => useFound<readonly SavedItem[]>(listSaved)

/** Saves what a card offers, unless it was saved already, also by the button of another one. */
export function useSaveStyle(ref: SaveRef | null) {
  const { kind, requestId = null, part } = ref ?? {}
  const find = useCallback(
    async () => (kind && part ? findSavedFor({ kind, requestId, part }) : null),
    [kind, requestId, part],
  )
  const item = useFound(find)
  const { busy: saving, error, run } = useTask(inWords)
  const save = async () => {
    if (ref && !saving && !item) await run(() => saveNow(ref))
  }
  return { item, saving, error, save }
}
