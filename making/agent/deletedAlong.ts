import { isCaption } from '@/common/captions'
import { allClips, type EditorAction, syncedReducer } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { quotedClip } from './lines/names'

const MOST_NAMED = 3

function inWords(clips: readonly TimelineClip[]): string {
  const others = clips.filter((clip) => !isCaption(clip))
  const captions = clips.length - others.length
  const names = others.slice(0, MOST_NAMED).map(quotedClip)
  const rest = others.length - names.length
  const all = [
    ...(captions > 0 ? [`${captions} Untertitel`] : []),
    ...names,
    ...(rest > 0 ? [`${rest} weitere`] : []),
  ]
  return new Intl.ListFormat('de').format(all)
}

/** What each change deletes besides what it names, such as the captions of a picture; empty where there is nothing. */
export function deletedAlong(actions: readonly EditorAction[], film: EditorState): string[] {
  let now = film
  return actions.map((action) => {
    const before = now
    now = syncedReducer(before, action)
    if (!action.takesAlong || now.tracks === before.tracks) return ''
    const left = new Set(allClips(now.tracks).map(({ id }) => id))
    const gone = allClips(before.tracks).filter(({ id }) => !left.has(id))
    if (gone.length === 0) return ''
    const alone = new Set(
      allClips(syncedReducer(before, { ...action, takesAlong: false }).tracks).map(({ id }) => id),
    )
    const along = gone.filter(({ id }) => alone.has(id))
    return along.length > 0 ? `löscht auch ${inWords(along)}` : ''
  })
}
