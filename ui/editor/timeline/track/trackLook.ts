import { type AudioTrackType, type TimelineTrack, type TrackType, trackKind } from '@/common/project'

/** A colour role of the style sheet, and what a colour field shows for a track without a colour of its own. */
const PICTURES = { color: 'var(--color-clip-video)', label: '#3b82f6' }
const WORDS = { color: 'var(--color-clip-text)', label: '#eab308' }
const SOUNDS = { color: 'var(--color-clip-audio)', label: '#22c55e' }
const LOOKS = { color: 'var(--color-clip-graphic)', label: '#14b8a6' }

const COLOURS = {
  video: PICTURES,
  sticker: { color: 'var(--color-clip-sticker)', label: '#ec4899' },
  text: WORDS,
  caption: WORDS,
  overlay: LOOKS,
  effect: LOOKS,
  audio: SOUNDS,
  submix: SOUNDS,
} satisfies Record<TrackType, typeof PICTURES>

export const trackLook = (track: Pick<TimelineTrack, 'type'>) => ({
  icon: trackKind(track).icon,
  ...(COLOURS[track.type] ?? PICTURES),
})

export const AUDIO_LAYOUTS: { value: AudioTrackType; label: string; glyph: string }[] = [
  { value: 'mono', label: 'Mono', glyph: '𝟏' },
  { value: 'stereo', label: 'Stereo', glyph: '𝟐' },
  { value: '5.1', label: '5.1', glyph: '𝟔' },
  { value: '7.1', label: '7.1', glyph: '𝟖' },
  { value: 'adaptive', label: 'Adaptive', glyph: '~' },
]
