import { hundredths, isNumber, isRecord } from '@/common/basics'
import { allClips, type EditorAction, withLinkedSounds } from '@/common/editing'
import {
  clipEnd,
  type EditorState,
  isSameTime,
  SAME_TIME_S,
  type TimelineClip,
  trackEnd,
} from '@/common/project'
import { timelineEnd } from '@/common/timeline'

type Tracks = Pick<EditorState, 'tracks'>

interface Span {
  from: number
  to: number
}

/** What changes take out of the film, and where they cut it. */
const cutsOf = (actions: readonly EditorAction[]): Span[] =>
  actions.flatMap(({ payload }) => {
    if (!isRecord(payload)) return []
    const { inTime, outTime, splitTime } = payload
    const to = isNumber(outTime) ? outTime : splitTime
    return isNumber(to) ? { from: isNumber(inTime) ? inTime : to, to } : []
  })

/** Where changes put something new into the film. */
export const placesOf = (actions: readonly EditorAction[]): number[] =>
  actions.flatMap(({ type, payload }) => {
    if (type === 'INSERT_FROM_SOURCE' || type === 'OVERWRITE_FROM_SOURCE') return payload?.targetTime ?? []
    if (type === 'ADD_CLIP_TO_TRACK') return payload.clip.start
    return type === 'ADD_MARKER' ? (payload.time ?? []) : []
  })

/** Where clips lie elsewhere than before; one that was moved alone changes no times of the film. */
function movedIn(actions: readonly EditorAction[], before: EditorState, after: EditorState): Span {
  const now = new Map(allClips(after.tracks).map((clip) => [clip.id, clip]))
  const named = actions.flatMap(({ payload }) =>
    isRecord(payload) && typeof payload.clipId === 'string' ? payload.clipId : [],
  )
  const alone = new Set(withLinkedSounds(before, named))
  const isMoved = ({ id, start }: TimelineClip) => !alone.has(id) && (now.get(id)?.start ?? start) !== start
  const moved = allClips(before.tracks).filter(isMoved)
  // What was to lie where a clip began goes with it to an earlier place; before a later one it stays.
  const starts = moved.map(({ id, start }) => (now.get(id)!.start < start ? start - SAME_TIME_S : start))
  const end = timelineEnd(before.tracks)
  const opened = actions.flatMap(({ type, payload }) => {
    if (type === 'EXTRACT_RANGE' && isNumber(payload?.inTime)) return payload.inTime
    return type === 'INSERT_FROM_SOURCE' ? placesOf([{ type, payload }]).filter((time) => time < end) : []
  })
  // Clips that only changed places leave all behind them where it was.
  const isSwap =
    opened.length === 0 &&
    before.tracks.every((track) => {
      const same = after.tracks.find(({ id }) => id === track.id)
      return !track.clips.some(isMoved) || (same && isSameTime(trackEnd(same), trackEnd(track)))
    })
  const ends = moved.flatMap((clip) => [clipEnd(clip), clipEnd(now.get(clip.id)!)])
  return {
    from: Math.min(...starts, ...opened),
    to: isSwap ? Math.max(...ends) : Number.POSITIVE_INFINITY,
  }
}

/** Calls of one reply have their times from the film as it was before the first of them. */
export function createReplyTimes() {
  const moved: Span[] = []
  let first: Tracks | undefined
  /** What was inserted: nobody means the film of before by a time in there. */
  const inserted: Span[] = []
  const isOnNew = (time: number) =>
    time > timelineEnd(first!.tracks) + SAME_TIME_S ||
    (inserted.some(({ from, to }) => time > from - SAME_TIME_S && time < to + SAME_TIME_S) &&
      !allClips(first!.tracks).some(({ start }) => isSameTime(start, time)))
  return {
    follow(actions: readonly EditorAction[], before: EditorState, after: EditorState) {
      first ??= before
      moved.push(movedIn(actions, before, after))
      const known = new Set(allClips(before.tracks).map(({ id }) => id))
      const times = placesOf(actions.filter(({ type }) => type === 'INSERT_FROM_SOURCE'))
      for (const clip of allClips(after.tracks))
        if (!known.has(clip.id) && times.some((time) => isSameTime(time, clip.start)))
          inserted.push({ from: clip.start, to: clipEnd(clip) })
    },
    /** Why a cut may hit something else than was meant, or something new come to lie elsewhere. */
    newsFor(actions: readonly EditorAction[]): string | null {
      const places = placesOf(actions).filter((time) => moved.length > 0 && !isOnNew(time))
      const meant = [...cutsOf(actions), ...places.map((time) => ({ from: time, to: time }))]
      const hit = moved.find(({ from, to }) => meant.some((span) => span.to > from && span.from < to))
      return hit
        ? `not done: an earlier call of this reply has moved what lies behind ${hundredths(hit.from)}s. Work out the times of this call anew, then call it again; of several ranges or places begin with the last`
        : null
    },
  }
}

export type ReplyTimes = ReturnType<typeof createReplyTimes>
