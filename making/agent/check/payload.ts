import { filterValues } from '@/common/basics'
import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'

/** Large pictures of sound and film that some clips carry; nobody needs them to judge a timeline. */
const HEAVY = ['waveform', 'waveformData', 'filmstrip', 'thumbnails', '_cache']

const isHeavy = (clip: TimelineClip) => HEAVY.some((key) => key in clip)

const lightClip = (clip: TimelineClip) =>
  isHeavy(clip) ? (filterValues(clip, (_, key) => !HEAVY.includes(key)) as unknown as TimelineClip) : clip

const lightTrack = (track: TimelineTrack) =>
  track.clips?.some(isHeavy) ? { ...track, clips: track.clips.map(lightClip) } : track

export const editListPayload = (state: EditorState) => ({
  version: '1.0.0',
  saved_at: new Date().toISOString(),
  duration: state.projectDuration || 0,
  tracks: state.tracks.map(lightTrack),
  trackControls: state.trackControls ?? {},
  markers: state.markers ?? [],
  media: state.media ?? [],
  canvasSettings: state.canvasSettings,
  rippleMode: Boolean(state.rippleMode),
})
