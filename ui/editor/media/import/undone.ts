import { sleep } from '@/common/basics'
import { endingAll } from '@/common/store'
import type { EditorContextValue } from '@/ui/editor/state'

/** What was brought in since the project was opened: the files that its media were copied from, null for stock media. */
const imported = new Map<string, string | null>()

export const noteImported = (mediaId: string, source: string | null) => void imported.set(mediaId, source)

const AGAIN_AFTER_MS = 5000

/** Marks files to go with the next opening, or to stay; a full disk takes the mark once there is room. */
export async function markRemoved(folder: string, mediaId: string, removed = true): Promise<void> {
  const answer = await globalThis.desktopApi!.assetAPI.update(folder, mediaId, { removed })
  if (answer.success) return
  if (!/ENOSPC|EDQUOT/.test(answer.error))
    return console.warn('[AI] Asset registry removal failed (may not be a registered asset):', answer.error)
  await sleep(AGAIN_AFTER_MS)
  return markRemoved(folder, mediaId, removed)
}

/**
 * The copy of a file whose import was undone goes when the project opens the next time, like that of a removed medium.
 * One that is the only copy by then stays.
 */
export function followUndone({ getState, subscribe, view }: EditorContextValue): () => void {
  const undone = new Set<string>()
  let { media } = getState()
  const mark = async (mediaId: string, source: string | null, removed: boolean) => {
    const folder = view.get().currentProjectPath
    if (!folder || (removed && source && !(await globalThis.desktopApi!.fs.exists(source)).exists)) return
    // It may have been done anew meanwhile.
    if (removed !== undone.has(mediaId)) return
    await markRemoved(folder, mediaId, removed)
  }
  const stop = subscribe(() => {
    const now = getState().media
    if (now === media) return
    media = now
    const there = new Set(now.map(({ id }) => id))
    for (const [mediaId, source] of imported) {
      const isGone = !there.has(mediaId)
      if (isGone === undone.has(mediaId)) continue
      if (isGone) undone.add(mediaId)
      else undone.delete(mediaId)
      mark(mediaId, source, isGone).catch((error) => console.warn('[MediaInputPanel] Not marked:', error))
    }
  })
  return endingAll(stop, () => imported.clear())
}
