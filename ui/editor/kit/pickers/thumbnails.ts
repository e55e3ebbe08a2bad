import { useEffect } from 'react'
import type { EditorAction } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { mediaThumbnail } from '@/ui/pictures'

/** Every change of the pool draws lists and preview again, so pictures arrive in bundles. */
const BUNDLE_MS = 200

const asked = new WeakSet<MediaItem>()
const ready: (() => void)[] = []

function deliver(dispatch: (action: EditorAction) => void, mediaId: string, thumbnail: string) {
  ready.push(() => dispatch({ type: 'UPDATE_MEDIA_THUMBNAIL', payload: { mediaId, thumbnail } }))
  if (ready.length > 1) return
  setTimeout(() => {
    for (const update of ready.splice(0)) update()
  }, BUNDLE_MS)
}

/** What shows a medium that has no small picture yet asks for one, once. */
export function useThumbnail(item: MediaItem | undefined) {
  const { dispatch, view } = useEditor()
  useEffect(() => {
    if (!item || item.thumbnail || asked.has(item)) return
    asked.add(item)
    void mediaThumbnail(item, view.get().currentProjectPath).then((thumbnail) => {
      if (thumbnail) deliver(dispatch, item.id, thumbnail)
    })
  }, [item, dispatch, view])
}
