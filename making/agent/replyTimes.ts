import { hundredths, isNumber, isRecord } from '@/common/basics'
import { type EditorAction, withLinkedSounds } from '@/common/editing'
import { clipEnd, type EditorState, SAME_TIME_S } from '@/common/project'
import { timelineEnd } from '@/common/timeline'

type Tracks = Pick<EditorState, 'tracks'>

const clipsOf = ({ tracks }: Tracks) => tracks.flatMap(({ clips }) => clips)

const isSame = (a: number, b: number) => Math.abs(a - b) < SAME_TIME_S

/** The last moment at which changes cut the film. */
const lastCut = (actions: readonly EditorAction[]): number =>
  Math.max(
    ...actions.flatMap(({ payload }) =>
      isRecord(payload) ? [payload.outTime, payload.splitTime].filter(isNumber) : [],
    ),
  )

/** Where changes put something new into the film. */
const placesOf = (actions: readonly EditorAction[]): number[] =>
  actions.flatMap(({ type, payload }) => {
    if (type === 'INSERT_FROM_SOURCE' || type === 'OVERWRITE_FROM_SOURCE') return payload?.targetTime ?? []
    if (type === 'ADD_CLIP_TO_TRACK') return payload.clip.start
    return type === 'ADD_MARKER' ? (payload.time ?? []) : []
  })

/** From where on clips lie elsewhere than before; one that was moved alone changes no times of the film. */
function movedFrom(actions: readonly EditorAction[], before: EditorState, after: Tracks): number {
  const starts = new Map(clipsOf(after).map(({ id, start }) => [id, start]))
  const named = actions.flatMap(({ payload }) =>
    isRecord(payload) && typeof payload.clipId === 'string' ? payload.clipId : [],
  )
  const alone = new Set(withLinkedSounds(before, named))
  const moved = clipsOf(before).flatMap(({ id, start }) => {
    const now = alone.has(id) ? start : (starts.get(id) ?? start)
    // What was to lie where a clip began goes with it to an earlier place; before a later one it stays.
    return now < start ? start - SAME_TIME_S : now > start ? start : []
  })
  const end = timelineEnd(before.tracks)
  const opened = actions.flatMap(({ type, payload }) => {
    if (type === 'EXTRACT_RANGE' && isNumber(payload?.inTime)) return payload.inTime
    return type === 'INSERT_FROM_SOURCE' ? placesOf([{ type, payload }]).filter((time) => time < end) : []
  })
  return Math.min(...moved, ...opened)
}

/** Calls of one reply have their times from the film as it was before the first of them. */
export function createReplyTimes() {
  let from = Number.POSITIVE_INFINITY
  let first: Tracks | undefined
  /** What was inserted: nobody means the film of before by a time in there. */
  const inserted: { start: number; end: number }[] = []
  const isOnInserted = (time: number) =>
    inserted.some(({ start, end }) => time > start - SAME_TIME_S && time < end + SAME_TIME_S) &&
    !clipsOf(first!).some(({ start }) => isSame(start, time))
  return {
    follow(actions: readonly EditorAction[], before: EditorState, after: Tracks) {
      first ??= before
      from = Math.min(from, movedFrom(actions, before, after))
      const known = new Set(clipsOf(before).map(({ id }) => id))
      const times = placesOf(actions.filter(({ type }) => type === 'INSERT_FROM_SOURCE'))
      for (const clip of clipsOf(after))
        if (!known.has(clip.id) && times.some((time) => isSame(time, clip.start)))
          inserted.push({ start: clip.start, end: clipEnd(clip) })
    },
    /** Why a cut may hit something else than was meant, or something new come to lie elsewhere. */
    newsFor: (actions: readonly EditorAction[]): string | null =>
      lastCut(actions) > from || placesOf(actions).some((time) => time > from && !isOnInserted(time))
        ? `not done: an earlier call of this reply has moved what lies behind ${hundredths(from)}s. Work out the times of this call anew, then call it again; of several ranges or places begin with the last`
        : null,
  }
}

export type ReplyTimes = ReturnType<typeof createReplyTimes>
