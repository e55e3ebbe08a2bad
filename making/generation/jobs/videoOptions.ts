import type { FrameSize } from '../graphs'
import type { MediaData, RunOptions } from '../server'
import type { SamplerOptions } from './values'

/** The smaller size that a clip is made in when the card's memory did not do. */
export interface DownsizedNotice {
  kind: 'downsized'
  from: FrameSize
  to: FrameSize
  reason: string
}

type StageEvent = Parameters<NonNullable<RunOptions['onEvent']>>[0]

export interface VideoOptions
  extends SamplerOptions,
    Pick<RunOptions, 'maxPollSeconds' | 'softPollSeconds' | 'attention' | 'keepLoaded' | 'signal'> {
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
  /** How the model's own voice sounds: a recording, or the name of one that is on the server. */
  referenceAudio?: string | MediaData
  /** The model speaks the line of the prompt itself. */
  speaks?: boolean
  /** Holds the middle of the clip to the start frame. */
  holdGuide?: boolean
  layoutVideo?: MediaData
  layoutLora?: boolean
  layoutStrength?: number
  idLoraStrength?: number
  identityScale?: number
  holdStrength?: number
  /** A few steps only, where the engine can. */
  distilled?: boolean
  /** More movement for more time, where the engine can. */
  motion?: boolean
  upscaleTo?: FrameSize
  styleLora?: boolean
  negativePrompt?: string
  onEvent?: (event: StageEvent | DownsizedNotice) => void
}
