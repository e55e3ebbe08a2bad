import type { HandlerResult } from '@/common/results'
import type { PictureTraits } from './traits'

/** What a probe tells about a media file. Picture and sound fields exist only with such a stream. */
export interface MediaFacts {
  /** Seconds, 0 when unknown. */
  duration: number
  size: number
  /** Bit/s of the whole file, 0 when unknown. */
  bitrate: number
  format: string
  width?: number
  height?: number
  codec?: string
  fps?: number
  pixelFormat?: string
  traits?: PictureTraits
  isVFR?: boolean
  avgFps?: number
  audioCodec?: string
  audioChannels?: number
  audioSampleRate?: number
}

export type VideoMetadata = HandlerResult<MediaFacts>
