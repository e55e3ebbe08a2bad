import {
  clipEnd,
  type EditorState,
  isMainTrack,
  isRemapped,
  isSameTime,
  MAIN_COMPOSITION_ID,
  SEAM_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { shownEnd } from '@/common/timeline'
import { thingsAlong } from './along'
import { findClip, mapKeeping, mapList } from './ops/find'
import { asOpen, inComposition } from './ops/inComposition'
import { sourceWaysOf } from './ops/limits'
import { MOST_LEVELS, tracksById, withScenesOpen } from './ops/openScenes'
import { settled } from './ops/settled'
import { changeIn, innermost, syncedReducer, withSameTracks } from './reducer/reducer'
import { definitionOf, type EditorAction, leavesAll } from './reducer/table'

interface Change {
  id: string
  /** Lengths that a clip could have shown to the end. */
  from: number[]
  to: number
  /** Tried first; where a lock holds what lies behind, there is a gap. */
  closesUp: boolean
}

/** Scenes that end elsewhere now. One that is empty for the moment keeps the length that it had. */
function changesOf(before: EditorState, after: EditorState): Change[] {
  if (before.compositions === after.compositions) return []
  const [known, present] = [before, after].map(tracksById)
  return after.compositions.flatMap(({ id, duration }): Change[] => {
    const [old, now] = [id === MAIN_COMPOSITION_ID ? undefined : known!.get(id), present!.get(id)!]
    if (!old || old === now) return []
    const [from, to] = [[shownEnd(old), duration].filter((length) => length > 0), shownEnd(now)]
    if (to === 0 || isSameTime(to, from[0] ?? 0)) return []
    return [true, false].map((closesUp) => ({ id, from, to, closesUp }))
  })
}

/** What lets a clip end with its scene again; nothing where it showed only a part that is still there. */
function fitted(clip: TimelineClip, track: TimelineTrack, change: Change): EditorAction | null {
  const { id: clipId, start } = clip
  const { from, to } = change
  const closesUp = change.closesUp && isMainTrack(track)
  const source = sourceRangeOf(clip)
  // Of a scene that was new and empty it has shown all there was.
  const isToEnd =
    from.length > 0 ? from.some((length) => Math.abs(source.out - length) < SEAM_S) : source.in < SEAM_S
  const wasWithin = from.some((length) => source.out < length + SEAM_S)
  if (clip.isReversed || isRemapped(clip) || !(isToEnd || (wasWithin && source.out > to + SEAM_S)))
    return null
  if (to < source.in + SEAM_S) return { type: 'DELETE_CLIP', payload: { clipId, forceRipple: closesUp } }
  const wanted = sourceWaysOf(clip).toClip(to)
  if (closesUp)
    return {
      type: 'RIPPLE_TRIM_CLIP',
      payload: { clipId, newDuration: wanted, newInPoint: source.in, newOutPoint: to },
    }
  const later = track.clips.map((other) => other.start).filter((time) => time > clipEnd(clip) - SEAM_S)
  const newDuration = Math.min(wanted, Math.max(clip.duration, Math.min(...later) - start))
  const newOutPoint = newDuration < wanted ? sourceWaysOf(clip).toSource(newDuration) : to
  return {
    type: 'TRIM_CLIP_FULL',
    payload: { clipId, newStart: start, newDuration, newInPoint: source.in, newOutPoint },
  }
}

/** What lies over a scene goes with the pictures in it. */
function alongScenes(before: EditorState, edited: EditorState, after: EditorState, takesAll: boolean) {
  const [then, now] = [before, after].map(tracksById)
  const isChanged = ({ compositionId: id = '' }: TimelineClip) =>
    then!.has(id) && then!.get(id) !== now!.get(id)
  return after.compositions.reduce((state, { id }) => {
    const film = asOpen(edited, id)
    if (!film.tracks.find(isMainTrack)?.clips.some(isChanged)) return state
    const was = withScenesOpen(film, then!)
    return inComposition(state, id, (open) => {
      const is = withScenesOpen(open, now!)
      const along = thingsAlong(takesAll ? 'words' : 'hand', was, is)
      const film = open.tracks.find(isMainTrack)!
      return {
        ...along,
        tracks: mapKeeping(along.tracks, (track) =>
          isMainTrack(track) ? { ...track, clips: film.clips } : track,
        ),
      }
    })
  }, after)
}

/**
 * A clip that showed its nested scene to the end goes on doing so when an edit has changed the scene's length, wherever
 * it was made. The film closes up or makes room; on other tracks a clip takes the room that is there.
 */
export function withWholeScenes(
  before: EditorState,
  after: EditorState,
  edits: readonly EditorAction[],
): EditorState {
  const isLeft = edits
    .map(innermost)
    .every((edit) => definitionOf(edit.type)?.undo === 'none' || leavesAll(before, edit))
  let [old, state] = [before, after]
  for (let level = 0; level < MOST_LEVELS; level++) {
    const changes = changesOf(old, state)
    if (changes.length === 0) break
    const lengths = new Map(changes.map(({ id, to }) => [id, to]))
    old = state
    state = mapList(state, 'compositions', (one) => ({
      ...one,
      duration: lengths.get(one.id) ?? one.duration,
    }))
    for (const change of changes)
      for (const [compositionId, tracks] of tracksById(state)) {
        const led = new Set(state.linkedPairs.map(({ audioClipId }) => audioClipId))
        const ids = tracks.flatMap(({ clips }) =>
          clips.flatMap(({ id, compositionId }) => (compositionId === change.id && !led.has(id) ? [id] : [])),
        )
        for (const id of ids) {
          const then = asOpen(state, compositionId)
          const found = findClip(then.tracks, id)
          const action = found && fitted(found.clip, found.track, change)
          if (!action) continue
          const edit = { ...changeIn(compositionId, action), ...(!isLeft && { takesAlong: false }) }
          const next = syncedReducer(state, edit)
          state = withSameTracks(
            next,
            inComposition(next, compositionId, (open) => settled(then, open)),
          )
        }
      }
  }
  const takesAll = edits.some((edit) => edit.takesAlong || innermost(edit).takesAlong)
  return isLeft ? state : withSameTracks(state, alongScenes(before, after, state, takesAll))
}
