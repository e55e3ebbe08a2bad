import { useEffect } from 'react'
import { getOrMake } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { mediaThumbnail } from '@/ui/pictures'

/** Every change of the pool draws lists and preview again, so pictures arrive in bundles. */
const BUNDLE_MS = 200

const made = new WeakMap<MediaItem, Promise<string | null>>()
const ready = new Map<string, () => void>()

function deliver(dispatch: (action: EditorAction) => void, mediaId: string, thumbnail: string) {
  if (ready.size === 0)
    setTimeout(() => {
      const updates = [...ready.values()]
      ready.clear()
      for (const update of updates) update()
    }, BUNDLE_MS)
  ready.set(mediaId, () => dispatch({ type: 'UPDATE_MEDIA_THUMBNAIL', payload: { mediaId, thumbnail } }))
}

/** What shows a medium asks for its small picture, which is made once: an import done again needs no new one. */
export function useThumbnail(item: MediaItem | undefined) {
  const { dispatch, getState, view } = useEditor()
  useEffect(() => {
    if (!item || item.thumbnail) return
    void getOrMake(made, item, () => mediaThumbnail(item, view.get().currentProjectPath)).then(
      (thumbnail) => {
        // By then it may have another file.
        const isIts = getState().media.some(({ id, path }) => id === item.id && path === item.path)
        if (thumbnail && isIts) deliver(dispatch, item.id, thumbnail)
      },
    )
  }, [item, dispatch, getState, view])
}
