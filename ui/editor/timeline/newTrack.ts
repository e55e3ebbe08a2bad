import {
  type EditorState,
  emptyTrack,
  type TimelineTrack,
  TRACK_KINDS,
  type TrackType,
} from '@/common/project'

let lastStamp = 0

/** The time in milliseconds, later than every one given out before, so that quick gestures get ids of their own. */
export function timeStamp(): number {
  lastStamp = Math.max(Date.now(), lastStamp + 1)
  return lastStamp
}

export function newTrack(
  state: Pick<EditorState, 'tracks'>,
  type: TrackType,
  extra: Partial<TimelineTrack> = {},
): TimelineTrack {
  const count = state.tracks.filter((track) => track.type === type).length
  return {
    ...emptyTrack({ id: `${type}_${timeStamp()}`, name: `${TRACK_KINDS[type].name} ${count + 1}`, type }),
    ...extra,
  }
}
