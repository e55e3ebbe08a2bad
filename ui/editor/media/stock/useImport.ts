import { messageOf } from '@/common/basics'
import { compositionOf, type EditorAction } from '@/common/editing'
import type { EditorState, MediaItem } from '@/common/project'
import { createStore } from '@/common/store'
import { importStockAsset, mediaItemOfStock, type StockItem } from '@/making/stock'
import { applyActionsToProjectOnDisk, currentProject } from '@/making/world/projects'
import { useEditor, useStoreSelector } from '@/ui/editor/state'
import { whileAtWork } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'
import { noteImported } from '../import/undone'
import { addInSight, meantUntilBusy } from '../inSight'

interface Order {
  item: StockItem
  /** What the medium gets beside the facts of the hit. */
  more?: Partial<MediaItem>
  /** Edits beside the import, such as a clip: one step of undo. Gets the film where it was ordered. */
  place?: (item: MediaItem, film: EditorState) => EditorAction[]
}

/** Hits on their way into a project. */
const onTheirWay = createStore<ReadonlySet<string>>(new Set())
const keyOf = (id: string) => `${currentProject.get()?.path} ${id}`

/** Brings hits into the project; says which ones are on their way. */
export function useStockImport(tag: string) {
  const editor = useEditor()
  const busy = useStoreSelector(onTheirWay)
  const run = async ({ item, more, place }: Order) => {
    const project = currentProject.get()
    const key = keyOf(item.id)
    if (onTheirWay.get().has(key) || !project) return
    const film = compositionOf(project)
    const isMeant = meantUntilBusy(editor)
    onTheirWay.set((keys) => new Set(keys).add(key))
    // No edit can be in the way of a medium alone: what was undone meanwhile can still be done again.
    const step = place ? { apart: true } : { begunAt: Date.now() }
    try {
      await whileAtWork(project.path, async (gone) => {
        const medium = mediaItemOfStock(await importStockAsset(item, project.path), more)
        const add = { type: 'ADD_MEDIA', payload: medium } as const
        if (gone.aborted) return
        // The user may have opened another project meanwhile: it waits in its own, under its title.
        if (project.signal.aborted) {
          await applyActionsToProjectOnDisk({
            projectPath: project.path,
            projectId: project.id,
            actions: [add],
          })
          return
        }
        noteImported(medium.id, null)
        const { activeCompositionId, compositions } = film.state()
        const actions = [add, ...(place?.(medium, film.state()) ?? [])]
        if (editor.getState().activeCompositionId === activeCompositionId)
          return addInSight(editor, actions, step, isMeant())
        film.apply(actions, step)
        const home = compositions.find(({ id }) => id === activeCompositionId)?.name
        if (place && home)
          globalToast.success(`„${medium.name}“ liegt in „${home}“, wo du es eingefügt hast.`)
      })
    } catch (failure) {
      console.error(`[${tag}] Download error:`, failure)
      globalToast.error(`Download fehlgeschlagen: ${messageOf(failure)}`)
    } finally {
      onTheirWay.set((keys) => new Set([...keys].filter((one) => one !== key)))
    }
  }
  return { run, isBusy: (id: string) => busy.has(keyOf(id)) }
}

/** A clip of the medium where the timeline wants it; sounds start at the given time. */
export const onTimeline =
  (time: number) =>
  ({ id: mediaId, type, name, duration, thumbnail }: MediaItem): EditorAction[] => [
    { type: 'ADD_MEDIA_TO_TIMELINE', payload: { mediaId, type, name, duration, thumbnail, time } },
  ]
