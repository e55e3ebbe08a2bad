import type { Size } from '@/common/geometry'
import type { AttentionMode, MediaData, RunOptions } from '../server'
import type { SamplerOptions } from './values'

/** The smaller size that a clip is made in when the card's memory did not do. */
export interface DownsizedNotice {
  kind: 'downsized'
  from: Size
  to: Size
  reason: string
}

type StageEvent = Parameters<NonNullable<RunOptions['onEvent']>>[0]

/** What films settle for each of their clips: all of it is said, so that nothing gets lost on the way. */
export interface ClipDirections {
  /** A few steps only, where the engine can. */
  distilled: boolean
  /** More movement for more time, where the engine can. */
  motion: boolean
  styleLora: boolean
  upscaleTo: Size | null
  /** The model speaks the line of the prompt itself. */
  speaks: boolean
  /** How the model's own voice sounds: a recording, or the name of one that is on the server. */
  referenceAudio: string | MediaData | null
  /** A sketch that says where everything is; the LoRA lets the model follow it. */
  layoutVideo: MediaData | null
  layoutLora: boolean
  /** Holds the middle of the clip to the start frame. */
  holdGuide: boolean
  attention: AttentionMode
  onEvent(event: StageEvent | DownsizedNotice): void
}

export interface VideoOptions
  extends Partial<ClipDirections>,
    SamplerOptions,
    Pick<RunOptions, 'maxPollSeconds' | 'softPollSeconds' | 'keepLoaded' | 'signal'> {
  /** An engine of `ENGINE_GRAPHS`. */
  model?: string
  /** In seconds. */
  duration?: number | string
  /** As width:height. */
  aspectRatio?: string
  imageBase64?: string
  imageMimeType?: string
  endImageBase64?: string
  endImageMimeType?: string
  referenceBase64?: string
  referenceMimeType?: string
  /** A recording that a person in the start frame speaks. */
  audioBase64?: string
  audioMimeType?: string
  motionVideoBase64?: string
  motionVideoMimeType?: string
  layoutStrength?: number
  idLoraStrength?: number
  identityScale?: number
  holdStrength?: number
  negativePrompt?: string
}
