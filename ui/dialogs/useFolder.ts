/*
 * Loads a folder on mounting, and again at the same path when showHidden changes, since that makes
 * a new open function. Callers get the state along with open, which resolves to null on failure or
 * when overtaken.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { FolderEntry, ListedFolder } from '@/common/dialogs'
import { listFolder } from './client'

interface FolderState {
  path: string
  parent: string | null
  entries: readonly FolderEntry[]
  error: string | null
  loading: boolean
}

/** The folder that a dialog shows; of two that load, the last one asked for wins. */
export function useFolder(start: string, showHidden: boolean) {
  const [folder, setFolder] = useState<FolderState>({
    path: start,
    parent: null,
    entries: [],
    error: null,
    loading: true,
  })
  const lastAsked = useRef(0)

  const open = useCallback(
    async (path: string): Promise<ListedFolder | null> => {
      // Each call takes a number; an answer whose number is no longer the latest is dropped
      // without touching the state.
      const asked = ++lastAsked.current
      setFolder((before) => ({ ...before, loading: true }))
      const listing = await listFolder(path, showHidden)
      if (asked !== lastAsked.current) return null
      if ('error' in listing) {
        setFolder((before) => ({ ...before, entries: [], error: listing.error, loading: false }))
        return null
      }
      const { path: shown, parent, entries } = listing
      setFolder({ path: shown, parent, entries, error: null, loading: false })
      return listing
    },
    [showHidden],
  )

  const path = useRef(start)
  // Lets the effect read the current path without depending on it, or each move would load twice.
  path.current = folder.path
  useEffect(() => void open(path.current), [open])
  return { ...folder, open }
}
