import { useSyncExternalStore } from 'react'
import { createStore } from '@/common/store'
import { Spinner } from '@/ui/shell/kit'

export const importProgress = createStore<{ done: number; total: number } | null>(null)

export const useImportProgress = () => useSyncExternalStore(importProgress.subscribe, importProgress.get)

/** Wherever the files were chosen or dropped. */
export function ImportStatus() {
  const progress = useImportProgress()
  if (!progress) return null
  return (
    <p role="status" className="flex items-center gap-2 border-line border-t px-3 py-2 text-muted text-xs">
      <Spinner size={12} inline />
      Datei {progress.done + 1} von {progress.total} wird importiert…
    </p>
  )
}
