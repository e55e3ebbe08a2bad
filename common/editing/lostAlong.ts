/*
 * Finds clips that vanished as a side effect of edits, and puts such clips into German words.
 * Lists are compared by identity, so a track counts as touched once its `clips` is another array.
 * From the clips of touched tracks, those still found by id, those the actions name and those that
 * `changedAlone` loses as well are taken away.
 */
import { isCaption } from '@/common/captions'
import { type EditorState, isMainTrack, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { changedAlone, innermost } from './reducer/reducer'
import { type EditorAction, namedIn } from './reducer/table'

const listsOf = ({ tracks, compositions }: EditorState) =>
  new Map([tracks, ...compositions.map((one) => one.tracks)].flat().map((track) => [track.clips, track]))

function missingIn(lists: Iterable<readonly TimelineClip[]>, clips: readonly TimelineClip[]): TimelineClip[] {
  const missing = new Map(clips.map((clip) => [clip.id, clip]))
  for (const list of lists) for (const { id } of list) missing.delete(id)
  return [...missing.values()]
}

/** Clips that went with their pictures, though none of these changes meant them. */
export function lostAlong(
  before: EditorState,
  after: EditorState,
  actions: readonly EditorAction[],
): TimelineClip[] {
  const [then, now] = [listsOf(before), listsOf(after)]
  // Pictures lead; of them only a scene goes when it has become too short.
  const touched = [...then].flatMap(([clips, track]) =>
    now.has(clips) ? [] : isMainTrack(track) ? clips.filter(({ compositionId }) => compositionId) : clips,
  )
  // A clip that changed tracks sits in a list that was replaced too, so searching the new lists is
  // enough to find it again.
  const isNew = (clips: readonly TimelineClip[]) => !then.has(clips as TimelineClip[])
  const meant = new Set(actions.map(innermost).flatMap(({ payload }) => namedIn(payload)))
  const gone = missingIn([...now.keys()].filter(isNew), touched).filter(({ id }) => !meant.has(id))
  if (gone.length === 0) return []
  // `missingIn` hands back the very objects of `gone`, which is why the next line can compare by
  // identity.
  const goneAnyway = new Set(missingIn(listsOf(changedAlone(before, actions)).keys(), gone))
  return gone.filter((clip) => !goneAnyway.has(clip))
}

/** A clip as people know it. */
export const quotedClip = (clip: TimelineClip) => `„${clip.title || clip.name || textOf(clip) || clip.id}“`

const MOST_NAMED = 3

/** "2 Untertitel, „Anna“ und „Berlin“". */
export function clipsInWords(clips: readonly TimelineClip[]): string {
  const others = clips.filter((clip) => !isCaption(clip))
  const captions = clips.length - others.length
  const names = others.slice(0, MOST_NAMED).map(quotedClip)
  const rest = others.length - names.length
  // Two captions and five other clips give "2 Untertitel", three quoted names and "2 weitere".
  const all = [
    ...(captions > 0 ? [`${captions} Untertitel`] : []),
    ...names,
    ...(rest > 0 ? [`${rest} weitere`] : []),
  ]
  return new Intl.ListFormat('de').format(all)
}
