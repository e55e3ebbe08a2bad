import type { AudioTrackType, TimelineTrack } from '@/common/project'

interface KindLook {
  icon: string
  /** A colour role of the style sheet. */
  color: string
  /** Label colour of a track that has none of its own, as a colour field takes it. */
  label: string
}

const VIDEO: KindLook = { icon: 'video', color: 'var(--color-clip-video)', label: '#3b82f6' }

const LOOKS: Partial<Record<TimelineTrack['type'], KindLook>> = {
  audio: { icon: 'audio', color: 'var(--color-clip-audio)', label: '#22c55e' },
  text: { icon: 'text', color: 'var(--color-clip-text)', label: '#eab308' },
  sticker: { icon: 'sticker', color: 'var(--color-clip-sticker)', label: '#ec4899' },
}

export const trackLook = (track: Pick<TimelineTrack, 'type'>) => LOOKS[track.type] ?? VIDEO

export const AUDIO_LAYOUTS: { value: AudioTrackType; label: string; glyph: string }[] = [
  { value: 'mono', label: 'Mono', glyph: '𝟏' },
  { value: 'stereo', label: 'Stereo', glyph: '𝟐' },
  { value: '5.1', label: '5.1', glyph: '𝟔' },
  { value: '7.1', label: '7.1', glyph: '𝟖' },
  { value: 'adaptive', label: 'Adaptive', glyph: '~' },
]
