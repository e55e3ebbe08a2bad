import { getOrMake } from '@/common/basics'
import { type EditorState, formerClips, type TimelineClip, tracksOfFilm } from '@/common/project'
import { isOnlyMoved } from '../ops/moments'
import { newOverlap } from '../ops/overlaps'
import { syncedReducer } from '../reducer/reducer'
import { ofRun } from '../reducer/table'
import { isSameWork, seenAs, withSameWork } from './kept'
import type { createPast, Past } from './past'
import { type Finished, settledAfter } from './settledAfter'

const isSameFilm = (one: EditorState, other: EditorState) =>
  one.tracks === other.tracks && one.compositions === other.compositions

/** Whether a step plays clips otherwise that the news have changed: these would be wrong for them. */
function playsOtherwise(before: EditorState, after: EditorState, changed: EditorState): boolean {
  if (isSameFilm(before, changed)) return false
  const known = formerClips(tracksOfFilm(before), tracksOfFilm(changed))
  const isOther = (clip: TimelineClip) => {
    const old = known.get(clip.id)
    return old !== undefined && !isOnlyMoved(old, clip)
  }
  return tracksOfFilm(after).some(({ clips }) => clips.some(isOther))
}

/** What news make of a state that didn't have them. */
export const withNews = (news: Finished) => (past: EditorState) => {
  const before = seenAs(news.before, past)
  const made = news.log.reduce((now, action) => syncedReducer(now, ofRun(action, news)), before)
  // A photo that is imported comes into hundreds of states.
  return isSameFilm(made, before) ? made : settledAfter({ ...news, before }, made)
}

/** Undone steps as they can be done again once something has come by itself: as far as neither is in the other's way. */
export function besideNews<Step extends { before: Past; after: Past }>(
  undone: readonly Step[],
  news: Finished,
  { stateOf, keep }: Pick<ReturnType<typeof createPast>, 'stateOf' | 'keep'>,
): Step[] {
  const known = new Map<EditorState, EditorState>()
  const later = (state: EditorState) => getOrMake(known, state, () => withNews(news)(state))
  const kept: Step[] = []
  for (const step of undone) {
    const was = { before: stateOf(step.before), after: stateOf(step.after) }
    // Most steps begin where the one before ended.
    const [before, after] = [later(was.before), later(was.after)]
    const isEmpty = isSameWork(before, withSameWork(before, after))
    if (newOverlap(was.after, after) || playsOtherwise(was.before, was.after, before)) break
    if (!isEmpty) kept.push({ ...step, before: keep(before), after: keep(after) })
  }
  return kept
}
