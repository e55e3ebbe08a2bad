import { searchable } from '@/common/basics'
import { withLinkedSounds } from '@/common/editing'
import { clipIdsFrom, type EditorState, type TimelineTrack, type TrackType } from '@/common/project'

export interface TrackFilter {
  text: string
  /** Empty: every type. */
  types: ReadonlySet<TrackType>
}

export const NO_FILTER: TrackFilter = { text: '', types: new Set() }

/** Whether a clip's title or type contains the text, which is in lower case already. */
export const clipMatches = (clip: TimelineTrack['clips'][number], text: string) =>
  searchable(clip.title || clip.name || '').includes(text) || clip.type.toLowerCase().includes(text)

export function shownTracks(tracks: TimelineTrack[], filter: TrackFilter, shyMode: boolean): TimelineTrack[] {
  const text = searchable(filter.text)
  if (!text && !filter.types.size && !shyMode) return tracks
  return tracks.filter(
    (track) =>
      !(shyMode && track.shy) &&
      (!filter.types.size || filter.types.has(track.type)) &&
      (!text || searchable(track.name).includes(text) || track.clips.some((clip) => clipMatches(clip, text))),
  )
}

/** The chosen clips without those that a filter hides: nobody deletes these. */
export function chosenAmong(state: EditorState, filter: TrackFilter): string[] {
  const listed = clipIdsFrom({ ...state, tracks: shownTracks(state.tracks, filter, false) })
  const seen = new Set(withLinkedSounds(state, listed))
  return state.selectedClipIds.filter((id) => seen.has(id))
}
