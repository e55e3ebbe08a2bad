import type { TimelineClip } from './clip'

export type TrackType = 'video' | 'audio' | 'text' | 'sticker' | 'caption' | 'submix' | 'overlay' | 'effect'

export type AudioTrackType = 'mono' | 'stereo' | '5.1' | '7.1' | 'adaptive'

/** Tracks are drawn from the last to the first: index 0 lies on top. */
export interface TimelineTrack {
  id: string
  name: string
  type: TrackType
  clips: TimelineClip[]
  muted?: boolean
  solo?: boolean
  locked?: boolean
  hidden?: boolean
  gauge?: number
  waveformSize?: string
  isMainTrack?: boolean
  isMainAudioTrack?: boolean
  /** Takes the cuts of a multicam recording; the other video tracks of its sequence are the cameras. */
  isMulticamOutput?: boolean
  /** Stays above tracks that are added later. */
  onTop?: boolean
  armed?: boolean
  audioTrackType?: AudioTrackType
  shy?: boolean
  syncLock?: boolean
  labelColor?: string | null
  automationKeyframes?: Record<string, { time: number; value: number }[]>
  unsaid?: UnsaidCaption[]
}

/** A caption whose sentence was cut away, at its time in the medium that says it. */
export interface UnsaidCaption extends TimelineClip {
  /** Clips that said it once more, as a teaser does, and had no need of this caption. */
  saidElsewhere?: string[]
}

/** What the mixer and the track headers set for a track; a missing entry means all defaults. */
export interface TrackControl {
  muted?: boolean
  solo?: boolean
  locked?: boolean
  syncLock?: boolean
  /** Pixels. */
  height?: number
  /** Percent, 0 to 200. */
  volume?: number
  automationLanes?: { param: string; height?: number }[]
}

export type TrackControls = Record<string, TrackControl>
