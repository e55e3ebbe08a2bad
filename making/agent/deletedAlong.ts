import { clipsInWords, type EditorAction, lostAlong, syncedReducer } from '@/common/editing'
import type { EditorState } from '@/common/project'

export function deletedAlong(actions: readonly EditorAction[], film: EditorState): string[] {
  let now = film
  return actions.map((action) => {
    const before = now
    now = syncedReducer(before, action)
    const along = lostAlong(before, now, [action])
    return along.length > 0 ? `löscht auch ${clipsInWords(along)}` : ''
  })
}
