import type { ExportEncoderWish, WysiwygExportRequest, WysiwygExportSuccess } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'
import type { Shell } from '@/platform/shell'

export interface CaptureJob
  extends Omit<WysiwygExportRequest, 'payload' | 'encoder' | 'scaleTo' | 'transparent'>,
    Pick<ExportEncoderWish, 'codecWord' | 'hdrMode' | 'soundWord'> {
  timeline: ExportTimelinePayload
  /** FFmpeg's name of the encoder when its options are given, otherwise a codec word. */
  codec?: string
  encoderArgs?: string[]
  shardCap?: number
  /** Where copies of sources that the windows can't draw are kept; without it there are none. */
  intraCacheDir?: string
}

export type CaptureDone = { event: 'done'; ok: true } & Omit<WysiwygExportSuccess, 'success' | 'outputPath'>

type CaptureEvent =
  | { event: 'prepare'; done: number; total: number; name: string }
  | { event: 'mounted'; totalFrames: number }
  | { event: 'audio'; haveAudio: boolean }
  /** `done` from 0 to 1: of a file that is nothing but sound. */
  | { event: 'mixed'; done: number }
  | { event: 'progress'; frame: number; total: number }
  /** `done` from 0 to 1: of what makes the file once all pictures are there. */
  | { event: 'finish'; done: number }

export interface CaptureSink {
  write(event: CaptureEvent): void
  end(event: CaptureDone): void
}

/** Makes the file of a job, whole or not at all. */
export type Capture = (
  job: CaptureJob,
  sink: CaptureSink,
  log: (message: string) => void,
  options: { shell: Shell; signal?: AbortSignal },
) => Promise<void>
