import { filterValues } from '@/common/basics'
import { valuesEqual } from '@/common/graphics'
import { clipsById, type EditorState, isPieceOf, type TimelineClip } from '@/common/project'
import { innermost } from '../reducer/reducer'
import type { EditorAction } from '../reducer/table'
import type { Ducking } from './ducking'
import { withLinkedSounds } from './links'

/** The clips that edits were made to, with the sounds that are linked to them; what only gave way is none of them. */
function meantBy(
  before: EditorState,
  known: ReadonlyMap<string, TimelineClip>,
  edits: readonly EditorAction[],
): ReadonlySet<string> {
  const named = new Set<string>()
  const find = (value: unknown, depth = 0) => {
    if (typeof value === 'string') known.has(value) && named.add(value)
    else if (value && typeof value === 'object' && depth < 4)
      for (const one of Object.values(value)) find(one, depth + 1)
  }
  for (const { payload } of edits) find(payload)
  return new Set(withLinkedSounds(before, [...named]))
}

/** Where a clip lies and what is left of it, which its neighbours and its picture decide, too. */
const PLACE = new Set<string>([
  ...(['id', 'start', 'duration', 'inPoint', 'outPoint', 'sourceIn', 'sourceOut', 'keyframes'] as const),
  ...(['transitionIn', 'transitionOut', 'transition'] as const),
])
/** What is a clip's own, wherever the speech lies that lowers it. */
const ownOf = ({ props, ...clip }: TimelineClip) => ({
  ...filterValues(clip, (_, name) => !PLACE.has(name)),
  props: { ...props, lowUnder: (props?.lowUnder as Ducking | undefined)?.params },
})

/**
 * A clip that somebody has changed or moved belongs to no run any more: runs change only what is still theirs. What only
 * made room, closed up or went along with its picture stays theirs.
 */
export function withoutRunMarks(
  before: EditorState,
  after: EditorState,
  actions: readonly EditorAction[] = [],
): EditorState {
  if (after.tracks === before.tracks) return after
  const isMarked = ({ runId }: TimelineClip) => runId !== undefined
  const changed = after.tracks.filter((track) => !before.tracks.includes(track) && track.clips.some(isMarked))
  if (changed.length === 0) return after
  const old = clipsById(before.tracks)
  const edits = actions.map(innermost)
  // Another format takes all clips along, and is nobody's change of one.
  const isReframed = edits.some(({ type }) => type === 'SET_CANVAS_SETTINGS')
  const meant = meantBy(
    before,
    old,
    edits.filter(({ type }) => type !== 'LAY_CLIPS'),
  )
  const tracks = after.tracks.map((track) => {
    if (!changed.includes(track)) return track
    const clips = track.clips.map((clip) => {
      if (!isMarked(clip) || old.get(clip.id) === clip) return clip
      const was = old.get(clip.id) ?? [...old.values()].find(({ id }) => isPieceOf(clip.id, id))
      // What gets shorter with the film is cut with its fades and the times of its words.
      const isCut = was?.duration !== clip.duration
      const isAlong =
        was && !meant.has(was.id) && (isReframed || isCut || valuesEqual(ownOf(clip), ownOf(was)))
      if (isAlong) return clip
      const { runId: _, ...own } = clip
      return own
    })
    return { ...track, clips }
  })
  return { ...after, tracks }
}
