import { clipsInWords, type EditorAction, lostAlong, syncedReducer } from '@/common/editing'
import type { EditorState } from '@/common/project'

/** What each change deletes besides what it names, such as the captions of a picture; empty where there is nothing. */
export function deletedAlong(actions: readonly EditorAction[], film: EditorState): string[] {
  let now = film
  return actions.map((action) => {
    const before = now
    now = syncedReducer(before, action)
    const along = lostAlong(before, now, [action])
    return along.length > 0 ? `löscht auch ${clipsInWords(along)}` : ''
  })
}
