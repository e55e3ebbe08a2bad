import type { FaceLight } from '@/common/colour'
import type {
  ExpectedFilm,
  ExportProgressEvent,
  ExportQueueJob,
  QueuedExport,
  WysiwygExportRequest,
  WysiwygExportResult,
} from '@/common/export'
import type { AudioVerdict, MediaFacts, MotionScore, PictureBox } from '@/common/media'
import type {
  CameraMotion,
  FocusPlace,
  PaintedThing,
  PlaneTrack,
  PointTrack,
  ThingTrack,
} from '@/common/motion'
import type { ExportTimelinePayload, Point, SyncOffset } from '@/common/project'
import type { HandlerResult, ListResult } from '@/common/results'
import type { SourceStretch } from '@/common/timeline'
import { family, job, notice, request } from '../kinds'
import type { OpenRecord } from './records'

/** Media caches, proxies, exports and measuring. */

export interface Waveform {
  peaks: number[]
  rms: number[]
  /** Of long sounds: what `rms` has, in much shorter stretches. */
  fine?: number[]
  duration: number
  sampleRate: number
  v: number
  tooLarge?: boolean
  exists?: boolean
  cached?: boolean
}

export const cacheAPI = family('cache:', {
  getThumbnail: request<
    [projectPath: string, assetUuid: string, assetPath: string, time?: number],
    HandlerResult<{ path: string; cached?: boolean; exists?: boolean }>
  >(),
  getWaveform: request<
    [projectPath: string, assetUuid: string, assetPath: string],
    HandlerResult<Waveform, Waveform>
  >(),
  getFilmstrip: request<
    [projectPath: string, assetUuid: string, assetPath: string, duration: number],
    ListResult<{
      /** Each at its second of the source. */
      frames: { index: number; time: number; path: string }[]
      assetUuid?: string
      duration?: number
      frameCount?: number
      tooLarge?: boolean
    }>
  >(),
  clear: request<
    [projectPath: string, type?: 'thumbnails' | 'waveforms' | 'render'],
    HandlerResult<{ deletedCount: number }>
  >(),
})

export type ProxyProfile = '480p' | '720p' | '1080p'

export const proxyAPI = family('proxy:', {
  generate: request<
    [projectPath: string, assetUuid: string, assetPath: string, profile?: ProxyProfile],
    HandlerResult<{ jobId: string; alreadyQueued?: boolean }>
  >(),
  /** Ends a job of the queue, also while it runs. */
  cancel: request<[jobId: string], HandlerResult>(),
  delete: request<[projectPath: string, assetUuid: string], HandlerResult>(),
  getQueue: request<[], ListResult<{ queue: OpenRecord[] }>>(),
  onProgress: notice<{ jobId: string; assetUuid: string; progress: number }>(),
  onCompleted: notice<{
    assetUuid: string
    proxyPath: string | null
    absProxyPath: string | null
    jobId: string
  }>(),
  onFailed: notice<{ assetUuid: string; error: string; jobId: string }>(),
})

type ExportResult = HandlerResult<OpenRecord & { outputPath: string }, { cancelled: boolean }>

export const exportAPI = family('export:', {
  renderPath: request<[name?: string | null, projectPath?: string | null], HandlerResult<{ path: string }>>(),
  timeline: request<[projectPath: string | null, outputPath: string, options?: OpenRecord], ExportResult>(),
  audio: request<[projectPath: string | null, outputPath: string, options?: OpenRecord], ExportResult>(),
  preview: request<[projectPath: string | null, outputPath: string], ExportResult>(),
  wysiwyg: request<[request: WysiwygExportRequest], WysiwygExportResult>(),
  /** Tells which film will probably be asked for soon, so that all it needs is ready by then; null: none. */
  prepareWysiwyg: request<[film: ExpectedFilm | null], HandlerResult, 'prepare'>('prepare'),
  /** Makes a film as soon as those before it are done, also when the page has gone; answers at once. */
  enqueue: request<[order: QueuedExport], HandlerResult<{ id: string }>>(),
  getQueue: request<[], ExportQueueJob[], 'queue'>('queue'),
  /** Takes a film off the list, whether it waits, is being made or is done. */
  cancelQueued: request<[id: string], HandlerResult>(),
  onQueueChanged: notice<ExportQueueJob[]>(),
  abortWysiwyg: request<[jobId: string], HandlerResult, 'wysiwygAbort'>('wysiwygAbort'),
  /** Draws the first frame of the payload's range into a PNG file. */
  stillFrame: request<[payload: ExportTimelinePayload, outputPath: string], HandlerResult>(),
  /** `hw` is null when this machine encodes in software. */
  encoderInfo: request<[], { hw: string | null; ffmpeg: string | null; error?: string }>(),
  removeRender: request<
    [projectPath: string, filePath: string],
    HandlerResult<{ removed: boolean }, { removed: false }>
  >(),
  onProgress: notice<ExportProgressEvent>(),
})

export const audioAPI = family('audio:', {
  needsConform: request<[filePath: string], { needsConform: boolean; reason: string | null }>(),
  conform: request<
    [mediaId: string, inputPath: string, projectPath: string],
    HandlerResult<{ conformedPath: string }>
  >(),
  onConformProgress: notice<{ mediaId: string; percent: number }>(),
})

export const multicam = family('multicam:', {
  /** How much later than the first recording the others began, by what they hear. Progress in percent. */
  soundOffsets: job<{ input: { clipId: string; path: string }[]; progress: number; result: SyncOffset[] }>(),
  /** When recordings began: by a camera's clock as HH:MM:SS:FF, by a recorder's in seconds; null where they have none. */
  timecodes: request<[paths: string[]], (string | number | null)[]>(),
})

/** A stretch of a film through which something is followed; places are in percent of the picture. */
export interface FollowedStretch extends SourceStretch {
  /** Source seconds of the picture in which it was chosen. */
  from: number
}

/** Progress in percent. */
interface MotionWork<Input, Result> {
  input: Input
  progress: number
  result: Result
}

export const motion = family('motion:', {
  /** How the camera moved while it took a stretch of a film. */
  camera: job<MotionWork<SourceStretch, CameraMotion>>(),
  /** Where a place goes until the end of the stretch, and was before. */
  point: job<MotionWork<FollowedStretch & Point, PointTrack>>(),
  /** Likewise for the four corners of a flat surface, clockwise from the top left. */
  plane: job<MotionWork<FollowedStretch & { corners: Point[] }, PlaneTrack>>(),
  /** Writes a copy of the stretch in which what lies inside of an outline is gone. */
  fill: job<
    MotionWork<FollowedStretch & { hole: Point[]; output: string }, { start: number; seconds: number }>
  >(),
  /** The outline of a thing that was painted over, in every picture of the stretch. */
  cutOut: job<MotionWork<FollowedStretch & PaintedThing, ThingTrack>>(),
  /** Where most of the picture moves, or where the face is that matters, over the time of the stretch. */
  focus: job<MotionWork<SourceStretch & { on: 'motion' | 'face' }, FocusPlace[]>>(),
  /** How light the faces are, over the time of the stretch. */
  faceLight: job<MotionWork<SourceStretch, FaceLight[]>>(),
})

export const reverseClip = family('reverseClip:', {
  process: request<
    [jobId: string, sourcePath: string, options: OpenRecord, projectPath: string],
    { success: true; cached: boolean; outputPath: string; relativePath: string; duration: number }
  >(),
  cancel: request<[jobId: string], HandlerResult>(),
  onProgress: notice<{ jobId: string; progress: number }>(),
  onComplete: notice<{ jobId: string; success: true } & OpenRecord>(),
  onError: notice<{ jobId: string; error: string }>(),
})

export const ffmpeg = family('ffmpeg:', {
  missingFrom: request<
    [filePath: string],
    HandlerResult<{ /** Null for a whole file, 0 for a picture. */ from: number | null }>
  >(),
  getMetadata: request<[filePath: string], HandlerResult<MediaFacts>>(),
  measureLoudness: request<
    [filePath: string, stretch?: { startS?: number; endS?: number }],
    HandlerResult<{ lufs: number; peakDb: number }>
  >(),
  probeAudio: request<[filePath: string], HandlerResult<AudioVerdict>>(),
  normalizeAudio: request<
    [filePath: string, opts?: { targetLufs?: number; truePeak?: number }],
    HandlerResult<{ inputLufs: number; outputLufs: number; skipped?: boolean }>
  >(),
  measureMotion: request<
    [filePath: string, opts?: { width?: number; height?: number }],
    HandlerResult<MotionScore>
  >(),
  measurePictureBox: request<
    [filePath: string, opts?: { fps?: number; width?: number; crops?: boolean }],
    HandlerResult<{ box: PictureBox | null; reason?: string }>
  >(),
})
