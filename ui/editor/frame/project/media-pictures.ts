import type { EditorAction, MediaItem } from '@/common/project'
import { mediaThumbnail } from '@/ui/pictures'

const AT_ONCE = 6

/** Makes the pictures of an opened project's media, a few at a time, until told to stop. */
export async function makeThumbnails(
  items: readonly MediaItem[],
  projectPath: string,
  dispatch: (action: EditorAction) => void,
  signal: AbortSignal,
) {
  const waiting = items.filter(({ type }) => type !== 'audio')
  const work = async () => {
    for (let item = waiting.shift(); item && !signal.aborted; item = waiting.shift()) {
      const thumbnail = await mediaThumbnail(item, projectPath)
      if (signal.aborted) return
      if (thumbnail) dispatch({ type: 'UPDATE_MEDIA_THUMBNAIL', payload: { mediaId: item.id, thumbnail } })
      else console.warn('[EditorLayout] Failed to generate thumbnail for', item.name)
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work))
}
