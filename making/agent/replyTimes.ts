import { hundredths, isNumber, isRecord } from '@/common/basics'
import { allClips, type EditorAction, whereNow } from '@/common/editing'
import { isWithAll } from '@/common/plan'
import { clipEnd, type EditorState, findClip, isSameTime, SAME_TIME_S } from '@/common/project'
import { timelineEnd } from '@/common/timeline'

/** Where changes cut the film. */
const cutsOf = (actions: readonly EditorAction[]): number[] =>
  actions.flatMap(({ payload }) =>
    isRecord(payload) ? [payload.inTime, payload.outTime, payload.splitTime].filter(isNumber) : [],
  )

/** Where changes put something, or music gets another volume; on the main track clips only change places. */
export const placesOf = (actions: readonly EditorAction[], state: EditorState): number[] =>
  actions.flatMap(({ type, payload }) => {
    if (type === 'UPDATE_CLIP_KEYFRAMES') {
      const song = findClip(state.tracks, payload.clipId)?.clip
      const known = new Set(song?.keyframes?.volume?.map(({ time }) => time))
      const drawn = song && isWithAll(song, state) && payload.keyframes?.volume
      return (drawn || []).flatMap(({ time }) => (known.has(time) ? [] : time))
    }
    if (type === 'INSERT_FROM_SOURCE' || type === 'OVERWRITE_FROM_SOURCE') return payload?.targetTime ?? []
    if (type === 'ADD_CLIP_TO_TRACK') return payload.clip.start
    if (type === 'MOVE_CLIP' || type === 'MOVE_CLIP_BETWEEN_TRACKS' || type === 'TRIM_CLIP_FULL') {
      const isInRow = type === 'MOVE_CLIP' && (payload.beforeClipId !== undefined || payload.intoGap)
      const stays = findClip(state.tracks, payload.clipId)?.clip.start === payload.newStart
      return isInRow || stays ? [] : payload.newStart
    }
    const marker = type === 'UPDATE_MARKER' ? payload.updates : type === 'ADD_MARKER' ? payload : undefined
    return marker?.time ?? []
  })

/** A little before a cut there is the picture that ends with it. */
export const JUST_BEFORE_S = 0.1

/** Calls of one reply have their times from the film as it was before the first of them. */
export function createReplyTimes() {
  let film: { first: EditorState; now: EditorState } | undefined
  /** What was inserted: nobody means the film of before by a time in there. */
  const inserted: { from: number; to: number }[] = []
  const isOnNew = (time: number, { tracks }: EditorState) =>
    time > timelineEnd(tracks) + SAME_TIME_S ||
    (inserted.some(({ from, to }) => time > from - SAME_TIME_S && time < to + SAME_TIME_S) &&
      !allClips(tracks).some(({ start }) => isSameTime(start, time)))
  return {
    follow(actions: readonly EditorAction[], before: EditorState, now: EditorState) {
      film = { first: film?.first ?? before, now }
      const known = new Set(allClips(before.tracks).map(({ id }) => id))
      const times = actions.flatMap(({ type, payload }) =>
        type === 'INSERT_FROM_SOURCE' ? (payload?.targetTime ?? []) : [],
      )
      for (const clip of allClips(now.tracks))
        if (!known.has(clip.id) && times.some((time) => isSameTime(time, clip.start)))
          inserted.push({ from: clip.start, to: clipEnd(clip) })
    },
    /** Why a cut may hit something else than was meant, or something new come to lie elsewhere. */
    newsFor(actions: readonly EditorAction[], state: EditorState): string | null {
      if (!film) return null
      const { first, now } = film
      const where = whereNow(first, now)
      const hasMoved = (time: number) =>
        [0, JUST_BEFORE_S].every((before) => !isSameTime(where(time - before).time + before, time))
      // The beginning of the film is that of now.
      const places = placesOf(actions, state).filter((time) => time > SAME_TIME_S && !isOnNew(time, first))
      const hit = [...cutsOf(actions), ...places].find(hasMoved)
      return hit === undefined
        ? null
        : `not done: an earlier call of this reply has moved what lay at ${hundredths(hit)}s to ${hundredths(where(hit).time)}s. Work out the times of this call anew, then call it again; of several ranges or places begin with the last`
    },
  }
}

export type ReplyTimes = ReturnType<typeof createReplyTimes>
