import type { ExportTimelinePayload } from '@/common/project'
import type { HdrMode } from './hdr'

export interface ExportEncoderWish {
  /** "h264", "h265", "prores", "vp9" and others; what the file usually has when absent. */
  codecWord?: string
  preset?: string
  /** Lower is better. */
  crf?: number
  preferHardware?: boolean
  /** "8M" and the like, in place of a quality. */
  bitrate?: string
  /** Only for H.265, which H.264 is replaced by. */
  hdrMode?: HdrMode
  /** Of its footage, in cd/m²; HDR10 films tell them to screens. */
  lightLevels?: { maxCLL?: number; maxFALL?: number }
  /** "aac", "opus", "mp3" or "pcm"; what the file usually has when absent. */
  soundWord?: string
}

/** Times in whole milliseconds from the film's start. */
export interface ExportChapter {
  startMs: number
  endMs: number
  title: string
}

export interface WysiwygExportRequest {
  jobId: string
  payload: ExportTimelinePayload
  outputPath: string
  width: number
  height: number
  fps: number
  encoder?: ExportEncoderWish
  /** Size of the film when it differs from the canvas. */
  scaleTo?: { width: number; height: number } | null
  /** Windows that draw at once; the host chooses when this is absent or 0. */
  shards?: number
  frameTimeoutMs?: number
  /** Places in the film that players offer to jump to. */
  chapters?: ExportChapter[]
  /** Leaves away the ground behind the clips, where the pictures can hold that. */
  transparent?: boolean
  /** Takes over what an earlier film of the same making already has. */
  smartRender?: boolean
  /** SRT texts that viewers can switch on, one for each language. */
  subtitles?: readonly { text: string; language?: string }[]
}

/** A film that people are still choosing, as far as it is known. */
export type ExpectedFilm = Pick<
  WysiwygExportRequest,
  'width' | 'height' | 'scaleTo' | 'transparent' | 'encoder'
> &
  Partial<Pick<WysiwygExportRequest, 'payload'>>

export interface WysiwygExportSuccess {
  success: true
  outputPath: string
  bytes: number
  /** FFmpeg's name of the encoder that wrote the picture. */
  encoder: string
  shards: number
  ms: number
  framesPerSec: number | null
  /** Clips should be heard, but the film has no sound. */
  audioMissing: boolean
  /** Names of clips whose sound could not be read. */
  audioSkipped: string[]
  /** Ids of effects that nobody could draw, and fonts that are not there. */
  undrawnEffects: string[]
  /** The picture nearly stands still. */
  frozen: boolean
  staleFrames: number
  movingFrames: number | null
  /** Frames that were taken over from an earlier film. */
  reusedFrames?: number
}

export interface WysiwygExportFailure {
  success: false
  error: string
  /** BAD_PATH, BUSY, ENCODE_FAILED, MOUNT_FAILED, ABORTED or the code of a system error. */
  code: string
}

export type WysiwygExportResult = WysiwygExportSuccess | WysiwygExportFailure

export type ExportPhase = 'mount' | 'prepare' | 'audio' | 'capture' | 'concat' | 'done'

/** Told to the page that asked. Messages without a job belong to the export by FFmpeg alone. */
export interface ExportProgressEvent {
  percent: number
  status: string
  jobId?: string
  phase?: ExportPhase
  frame?: number
  total?: number
}
