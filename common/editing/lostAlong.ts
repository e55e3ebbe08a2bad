import { isCaption } from '@/common/captions'
import type { EditorState, TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { changedAlone, innermost } from './reducer/reducer'
import type { EditorAction } from './reducer/table'

/** The lists of clips of all compositions. */
const listsOf = ({ tracks, compositions }: EditorState) =>
  new Set([tracks, ...compositions.map((one) => one.tracks)].flatMap((all) => all.map(({ clips }) => clips)))

const idsOf = (state: EditorState) => {
  const ids = new Set<string>()
  for (const clips of listsOf(state)) for (const { id } of clips) ids.add(id)
  return ids
}

const namedIn = ({ payload }: EditorAction): unknown[] => {
  const { clipId, clipIds = [] } = (payload ?? {}) as { clipId?: string; clipIds?: string[] }
  return [clipId, ...clipIds]
}

/** Clips that went with their pictures, though none of these changes meant them. */
export function lostAlong(
  before: EditorState,
  after: EditorState,
  actions: readonly EditorAction[],
): TimelineClip[] {
  const now = listsOf(after)
  const touched = [...listsOf(before)].flatMap((clips) => (now.has(clips) ? [] : clips))
  if (touched.length === 0) return []
  const left = idsOf(after)
  const meant = new Set(actions.map(innermost).flatMap(namedIn))
  const gone = touched.filter(({ id }) => !left.has(id) && !meant.has(id))
  if (gone.length === 0) return []
  const alone = idsOf(changedAlone(before, actions))
  return gone.filter(({ id }) => alone.has(id))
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
  const all = [
    ...(captions > 0 ? [`${captions} Untertitel`] : []),
    ...names,
    ...(rest > 0 ? [`${rest} weitere`] : []),
  ]
  return new Intl.ListFormat('de').format(all)
}
