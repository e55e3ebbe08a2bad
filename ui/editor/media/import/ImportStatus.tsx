import { createStore } from '@/common/store'
import { useEditorView, useStoreSelector } from '@/ui/editor/state'
import { Spinner } from '@/ui/shell/kit'

export const importProgress = createStore<{ done: number; total: number; folder: string | null } | null>(null)

/** Of the open project: the import of one that was left goes on. */
export function useImportProgress() {
  const progress = useStoreSelector(importProgress)
  const isOwn = useEditorView(({ currentProjectPath }) => currentProjectPath === progress?.folder)
  return isOwn ? progress : null
}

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
