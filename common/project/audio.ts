import type { Keyframe } from './keyframe'

export type AudioEffectParams = { enabled?: boolean } & Record<string, unknown>

export interface ClipAudio {
  /** Percent, 100 unchanged. */
  volume?: number
  pan?: number
  /** Seconds. */
  fadeIn?: number
  fadeOut?: number
  /** Seconds of a fade that were cut off with its edge: the rest of it goes on in the clip. */
  fadeInCut?: number
  fadeOutCut?: number
  muted?: boolean
  /** The gain line on the timeline, percent, 0 to 200. */
  clipGain?: number
  /** Percent over clip seconds. Volume is written to the clip's `keyframes.volume`; these come from older projects. */
  volumeKeyframes?: Keyframe<number>[]
  panKeyframes?: Keyframe<number>[]
  /** Effect name → its parameters. */
  effects?: Record<string, AudioEffectParams>
}

export type CrossfadeType = 'constantPower' | 'constantGain' | 'exponential' | 'sCurve'

/** One side of a crossfade between two neighbouring audio clips. */
export interface AudioCrossfade {
  duration: number
  type: CrossfadeType
  linkedClipId: string
  /** Both are heard beyond their cut. Those that dragging made aren't: words that were cut out would come back. */
  beyondCut?: boolean
}

export type EssentialSoundType = 'dialogue' | 'music' | 'sfx' | 'ambience'

export interface LoudnessTarget {
  presetId: string
  targetLUFS: number
  truePeakLimit: number
}

/** What most places on the web ask for. */
export const DEFAULT_LOUDNESS_TARGET: Readonly<LoudnessTarget> = {
  presetId: 'youtube',
  targetLUFS: -14,
  truePeakLimit: -1,
}

export interface ToneParams {
  waveform?: 'sine' | 'square' | 'sawtooth' | 'triangle'
  frequency?: number
  amplitude?: number
}
