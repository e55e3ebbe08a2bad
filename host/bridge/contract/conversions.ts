import type { UpscaleJob } from '@/common/media'
import type { MediaInterpretation } from '@/common/project'
import type { HandlerResult } from '@/common/results'
import type { SoundSpan } from '@/common/timeline'
import { family, job, notice, request } from '../kinds'
import type { BytesOrBase64, OpenRecord } from './records'

/** What FFmpeg makes of media, and what it measures in them. */

export interface StripOptions {
  /** The moment of the first frame, in seconds. */
  fromS: number
  /** Behind the last one. */
  toS: number
  everyS: number
  width: number
  height: number
  /** One byte a pixel; three, for red, green and blue, otherwise. */
  isGrey?: boolean
}

export interface FrameStrip {
  /** The pixels of all frames, one frame behind the other. */
  data: Uint8Array
  /** When each was shown. */
  times: number[]
}

export interface TimelineAudioFormat {
  sampleRate?: number
  channels?: number
  isFloat?: boolean
  /** Of the whole; else it ends with its sounds. */
  seconds?: number
  /** For pictures that move with the sound: a file that is gone must not stop them. */
  withoutMissing?: boolean
}

export interface FrameStreamConfig {
  outputPath: string
  width: number
  height: number
  fps?: number
  audioPath?: string | null
  subtitlePath?: string | null
  codec?: string
  preset?: string
  crf?: number
  audioCodec?: string
  audioBitrate?: string
  extraFlags?: string[]
}

export interface FrameSequenceConfig extends Omit<FrameStreamConfig, 'width' | 'height'> {
  framesDir: string
  width?: number
  height?: number
  hdrMode?: string
  proresProfile?: number
}

interface ConversionProgress {
  percent: number
  timemark?: string
}

export const ffmpegEncodeAPI = family('ffmpeg:', {
  createFramesDir: request<[], HandlerResult<{ dir: string }>>(),
  writeFrame: request<
    [framesDir: string, frameIndex: number, pngBase64: BytesOrBase64],
    HandlerResult<{ path: string }>
  >(),
  writeAudio: request<[framesDir: string, wavBase64: BytesOrBase64], HandlerResult<{ path: string }>>(),
  encodeFrameSequence: request<
    [config: FrameSequenceConfig],
    HandlerResult<{ outputPath: string; sizeBytes: number }>
  >(),
  beginFrameStream: request<[config: FrameStreamConfig], HandlerResult<{ streamId: string }>>(),
  pushFrame: request<[streamId: string, frameData: BytesOrBase64], HandlerResult>(),
  endFrameStream: request<
    [streamId: string],
    HandlerResult<{ outputPath: string; sizeBytes: number; framesWritten: number }>
  >(),
  abortFrameStream: request<[streamId: string], HandlerResult>(),
  cleanupFramesDir: request<[framesDir: string], HandlerResult>(),
  conformVFR: request<
    [inputPath: string, outputPath: string, targetFps?: number],
    HandlerResult<{ outputPath: string }>
  >(),
  interpretFootage: request<
    [inputPath: string, outputPath: string, interpretation: MediaInterpretation],
    HandlerResult<{ outputPath: string; duration: number; fps: number }>
  >(),
  /** Ends what one of these two writes of a file, which then fails. */
  cancelConversion: request<[inputPath: string], boolean>(),
  smoothMotion: request<
    [inputPath: string, outputPath: string, targetFps?: number],
    HandlerResult<{ outputPath: string }>
  >(),
  extractTimelineAudio: request<
    [clipDescriptors: SoundSpan[], opts?: TimelineAudioFormat],
    HandlerResult<{ path: string }>
  >(),
  extractFrame: request<
    [inputPath: string, opts?: { width?: number; height?: number; position?: 'first' | 'last' } & OpenRecord],
    HandlerResult<{ base64: string; mimeType: string; bytes: number }>
  >(),
  /** Many small frames of one stretch at once; its bytes are grey levels or red, green and blue. */
  frameStrip: request<[inputPath: string, opts: StripOptions], HandlerResult<FrameStrip>>(),
  extractAudioClip: request<
    [inputPath: string, opts?: OpenRecord],
    HandlerResult<{ path: string; kept?: boolean }>
  >(),
  /** Writes all sounds of a file but the first, each into one of its own. Progress in percent. */
  otherSounds: job<{ input: { path: string; outputs: string[] }; progress: number; result: undefined }>(),
  extractVideoClip: request<
    [inputPath: string, opts?: OpenRecord],
    HandlerResult<{
      path?: string
      base64?: string
      mimeType?: string
      durationS: number
      cropped: boolean
    }>
  >(),
  audioOffset: request<
    [refPath: string, piecePath: string, opts?: OpenRecord],
    HandlerResult<{ offsetS: number; score: number }>
  >(),
  pictureOffset: request<
    [refPath: string, piecePath: string, opts?: OpenRecord],
    HandlerResult<{ offsetS: number; pairs: number }>
  >(),
  deinterlaceIfNeeded: request<
    [filePath: string],
    HandlerResult<{ path: string; deinterlaced: boolean; fields?: unknown }>
  >(),
  shotStarts: request<
    [filePath: string, opts?: { startS?: number; durS?: number }],
    HandlerResult<{ fps: number; times: number[] }>
  >(),
  joinVideoChunks: request<
    [chunkPaths: string[], opts?: { audioPath?: string | null; startS?: number; endS?: number }],
    HandlerResult<{ path: string }>
  >(),
  upscaleAvailable: request<[], boolean>(),
  upscaleStream: request<
    [job: UpscaleJob],
    HandlerResult<{ path: string; frames: number; seconds: number }>
  >(),
  /** Ends a running `upscaleStream`, which then fails. */
  cancelUpscale: request<[], boolean>(),
  onUpscaleProgress: notice<{ frames: number; total: number }>(),
  onConformVFRProgress: notice<ConversionProgress & { inputPath: string }>(),
  onSmoothMotionProgress: notice<ConversionProgress>(),
  /**
   * Makes a copy of a video that is small enough to travel, 100 MiB unless told otherwise, with its sound. The same
   * video has the same copy for a week; one that is small enough stands for itself. One that is shown is as good as the
   * size allows, and keeps the rate of its pictures unless that is above `mostFps`. Progress in percent.
   */
  transcodeForAnalysis: job<{
    input: { inputPath: string; targetBytes?: number; isShown?: boolean; mostFps?: number }
    progress: ConversionProgress
    result: { path: string; size: number; isCopy: boolean }
  }>(),
  stillVideoFromImage: request<
    [
      payload: {
        inputPath: string
        seconds?: number
      },
    ],
    HandlerResult<{ bytes: Uint8Array; outputSize: number }>
  >(),
})
