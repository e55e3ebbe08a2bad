import { isNumber, isRecord } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { EditorState } from '@/common/project'

type Tracks = Pick<EditorState, 'tracks'>

/** The last moment at which changes cut the film. */
const lastCut = (actions: readonly EditorAction[]): number =>
  Math.max(
    ...actions.flatMap(({ payload }) =>
      isRecord(payload) ? [payload.outTime, payload.splitTime].filter(isNumber) : [],
    ),
  )

/** From where on clips lie elsewhere than before. */
function movedFrom(actions: readonly EditorAction[], before: Tracks, after: Tracks): number {
  const starts = new Map(after.tracks.flatMap(({ clips }) => clips.map(({ id, start }) => [id, start])))
  const moved = before.tracks
    .flatMap(({ clips }) => clips)
    .filter(({ id, start }) => (starts.get(id) ?? start) !== start)
  const closed = actions.flatMap(({ type, payload }) =>
    type === 'EXTRACT_RANGE' && isNumber(payload?.inTime) ? [payload.inTime] : [],
  )
  return Math.min(...moved.map(({ start }) => start), ...closed)
}

/** Calls of one reply have their times from the film as it was before the first of them. */
export function createReplyTimes() {
  let from = Number.POSITIVE_INFINITY
  return {
    follow(actions: readonly EditorAction[], before: Tracks, after: Tracks) {
      from = Math.min(from, movedFrom(actions, before, after))
    },
    /** Why a cut may hit something else than was meant. */
    newsFor: (actions: readonly EditorAction[]): string | null =>
      lastCut(actions) > from
        ? `not done: an earlier call of this reply has moved what lies behind ${from}s. Work out the times of this call anew, then call it again; of several ranges begin with the last`
        : null,
  }
}

export type ReplyTimes = ReturnType<typeof createReplyTimes>
