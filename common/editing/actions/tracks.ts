import { mapValues } from '@/common/basics'
import { graphicTrackInsertIndex } from '@/common/graphics'
import {
  type AudioTrackType,
  clipIs,
  type EditorState,
  holdsSounds,
  holdsWords,
  type TimelineTrack,
  type TrackControl,
} from '@/common/project'
import { composeHistoryLabel, labelled, trackName } from '../history/names'
import { coverClips, findTrack, mapTracks, updateTrack, withPart } from '../ops/find'
import { removeClips } from '../ops/many'
import { replaceClips } from '../ops/replace'
import { withSyncLock } from '../ops/syncLock'
import { leaving, step } from '../reducer/definition'
import { withoutHidden } from './selection'

type AddTrack = { track: TimelineTrack; position?: number } | TimelineTrack

const trackOf = (payload: AddTrack) => ('track' in payload ? payload.track : payload)

export function addTrack(state: EditorState, payload: AddTrack): EditorState {
  const track = trackOf(payload)
  const wanted = 'track' in payload ? payload.position : undefined
  const added = withSyncLock({ ...track, clips: track.clips ?? [] })
  const tracks = state.tracks.toSpliced(wanted ?? usualPlace(state.tracks, track), 0, added)
  return coverClips({ ...state, tracks })
}

/** Tracks that belong together keep their order, below captions and titles. */
export function addTracks(state: EditorState, tracks: readonly TimelineTrack[]): EditorState {
  const places = tracks.map((track) => usualPlace(state.tracks, track))
  const place = Math.max(Math.min(...places), graphicTrackInsertIndex(state.tracks))
  return { ...state, tracks: state.tracks.toSpliced(place, 0, ...tracks.map(withSyncLock)) }
}

/** Graphics, shapes and titles among pictures. */
const isOfTitles = ({ clips }: TimelineTrack) =>
  clips.length > 0 && clips.every((clip) => clipIs(clip, 'follower') && !clipIs(clip, 'fitted'))

/** A logo, or a film in a corner, leaves most of the frame to what lies below. */
const isOfSmallPictures = ({ clips }: TimelineTrack) =>
  clips.length > 0 && clips.every(({ props }) => (props?.scale ?? 100) <= 50)

const isOfFilm = (track: TimelineTrack) => track.type === 'video' && !isOfTitles(track)

/** Sounds go to the bottom, all else on top, but below tracks that want to stay there; films cover no titles. */
export function usualPlace(tracks: readonly TimelineTrack[], track: TimelineTrack): number {
  if (track.type === 'audio') return tracks.length
  // People also have their music on top.
  const seen = tracks.slice(0, tracks.findLastIndex(({ type }) => type !== 'audio') + 1)
  const isBelow = (other: TimelineTrack) => !other.onTop && (!isOfFilm(track) || isOfFilm(other))
  const first = seen.findIndex(isBelow)
  if (first < 0) return seen.length
  if (!isOfFilm(track) || isOfSmallPictures(track)) return first
  const upper = seen.findIndex((other) => isBelow(other) && !isOfSmallPictures(other))
  // Titles may lie below a logo.
  return seen.slice(0, upper < 0 ? undefined : upper).findLastIndex((other) => !isBelow(other)) + 1
}

function deleteTrack(state: EditorState, { trackId }: { trackId: string }): EditorState {
  if (!findTrack(state, trackId)) return state
  const emptied = replaceClips(state, (_, track) => (track.id === trackId ? [] : undefined))
  const { [trackId]: _, ...trackControls } = state.trackControls
  const trackTargets = mapValues(state.trackTargets, (id) => (id === trackId ? null : id))
  const tracks = emptied.tracks.filter((track) => track.id !== trackId)
  return { ...emptied, tracks, trackControls, trackTargets }
}

export const setControl = (state: EditorState, trackId: string, control: TrackControl): EditorState =>
  findTrack(state, trackId)
    ? withPart(state, 'trackControls', { [trackId]: { ...state.trackControls[trackId], ...control } })
    : state

interface Switch {
  trackId: string
  /** Left out, it is turned the other way. */
  on?: boolean
}

/** Flips what the mixer shows. It is kept with the track, whose header shows it too; the mixer's own flag is an older one. */
const toggleInMixer =
  (flag: 'muted' | 'solo') =>
  (state: EditorState, { trackId, on }: Switch): EditorState => {
    const track = findTrack(state, trackId)
    const isOn = Boolean(track?.[flag] || state.trackControls[trackId]?.[flag])
    if (!track || on === isOn) return state
    const next = state.trackControls[trackId]?.[flag] ? setControl(state, trackId, { [flag]: false }) : state
    return updateTrack(next, trackId, (old) => ({ ...old, [flag]: !isOn }))
  }

const merge = (state: EditorState, trackId: string, updates: Partial<TimelineTrack>) =>
  updateTrack(state, trackId, (track) => ({ ...track, ...updates }))

const FIELD_NAMES: Partial<Record<keyof TimelineTrack, string>> = {
  name: 'Track umbenennen',
  muted: 'Stumm',
  solo: 'Solo',
  locked: 'Gesperrt',
  hidden: 'Track-Sichtbarkeit',
}
const nameOfChange = (updates: Partial<TimelineTrack>) =>
  FIELD_NAMES[Object.keys(updates)[0] as keyof TimelineTrack] ?? 'Spur ändern'

export const trackActions = {
  ADD_TRACK: step(addTrack, (payload) => {
    const track = trackOf(payload)
    const kind = holdsSounds(track) ? 'audio' : holdsWords(track) ? 'text' : 'video'
    return composeHistoryLabel(`Create ${kind} track`, { value: track.name || track.id })
  }),
  DELETE_TRACK: leaving(step(deleteTrack, 'Track löschen')),
  CLEAR_TRACK: leaving(
    step((state, { trackId }: { trackId: string }) =>
      removeClips(state, new Set(findTrack(state, trackId)?.clips.map(({ id }) => id)), false),
    ),
  ),
  UPDATE_TRACK: step(
    (state, { trackId, updates }: { trackId: string; updates: Partial<TimelineTrack> }) =>
      withoutHidden(merge(state, trackId, updates)),
    ({ trackId, updates }, after, before) =>
      labelled(nameOfChange(updates), trackName(trackId, before, after)),
  ),
  BATCH_UPDATE_TRACKS: step((state, { updates }: { updates: Record<string, Partial<TimelineTrack>> }) => {
    return mapTracks(state, (track) =>
      Object.hasOwn(updates, track.id) ? { ...track, ...updates[track.id] } : track,
    )
  }, 'Spuren ändern'),
  REORDER_TRACKS: step((state, { fromIndex, toIndex }: { fromIndex: number; toIndex: number }) => {
    const track = state.tracks[fromIndex]
    if (!track || fromIndex === toIndex) return state
    return { ...state, tracks: state.tracks.toSpliced(fromIndex, 1).toSpliced(toIndex, 0, track) }
  }, 'Tracks sortieren'),
  SET_AUDIO_TRACK_TYPE: step(
    (state, { trackId, audioTrackType }: { trackId: string; audioTrackType: AudioTrackType }) =>
      merge(state, trackId, { audioTrackType }),
  ),
  SET_TRACK_ARMED: step(
    (state, { trackId, armed }: { trackId: string; armed: boolean }) => merge(state, trackId, { armed }),
    'Aufnahmebereitschaft',
  ),
  TOGGLE_MUTE: step(toggleInMixer('muted'), 'Stumm'),
  TOGGLE_SOLO: step(toggleInMixer('solo'), 'Solo'),
  SET_TRACK_TARGET: step((state, { type, trackId }: { type: string; trackId: string | null }) =>
    withPart(state, 'trackTargets', { [type]: trackId ?? null }),
  ),
}
