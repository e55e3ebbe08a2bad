import { useState } from 'react'
import { messageOf } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import { importStockAsset, mediaItemOfStock, type StockItem } from '@/making/stock'
import { useEditor } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { addInSight } from '../inSight'

interface Order {
  item: StockItem
  /** What the medium gets beside the facts of the hit. */
  more?: Partial<MediaItem>
  /** Edits beside the import, such as a clip: one step of undo. */
  place?: (item: MediaItem) => EditorAction[]
}

/** Brings hits into the project; says which ones are on their way. */
export function useStockImport(tag: string) {
  const editor = useEditor()
  const { view } = editor
  const [busyIds, setBusyIds] = useState<ReadonlySet<string>>(new Set())
  const [error, setError] = useState<string | null>(null)
  const run = async ({ item, more, place }: Order) => {
    if (busyIds.has(item.id)) return
    setBusyIds((ids) => new Set(ids).add(item.id))
    setError(null)
    try {
      const projectPath = view.get().currentProjectPath
      const medium = mediaItemOfStock(await importStockAsset(item, projectPath), more)
      // The user may have opened another project meanwhile.
      if (view.get().currentProjectPath !== projectPath) return
      addInSight(editor, [{ type: 'ADD_MEDIA', payload: medium }, ...(place?.(medium) ?? [])])
    } catch (failure) {
      console.error(`[${tag}] Download error:`, failure)
      const text = `Download fehlgeschlagen: ${messageOf(failure)}`
      setError(text)
      globalToast.error(text)
    } finally {
      setBusyIds((ids) => new Set([...ids].filter((id) => id !== item.id)))
    }
  }
  return { run, isBusy: (id: string) => busyIds.has(id), error, clearError: () => setError(null) }
}

/** A clip of the medium where the timeline wants it; sounds start at the playhead. */
export const onTimeline =
  (playhead: { getEditTime(): number }) =>
  ({ id: mediaId, type, name, duration, thumbnail }: MediaItem): EditorAction[] => [
    { type: 'SET_PLAYHEAD_POSITION', payload: playhead.getEditTime() },
    { type: 'ADD_MEDIA_TO_TIMELINE', payload: { mediaId, type, name, duration, thumbnail } },
  ]
