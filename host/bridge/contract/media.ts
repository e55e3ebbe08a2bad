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
import { job, notice, of, request } from '../kinds'
import type { OpenRecord } from './records'

/** Media caches, proxies, exports and measuring. */

export const cacheAPI = {
  getThumbnail: request(
    'cache:getThumbnail',
    of<
      (
        projectPath: string,
        assetUuid: string,
        assetPath: string,
        time?: number,
      ) => HandlerResult<{ path: string; cached?: boolean; exists?: boolean }>
    >(),
  ),
  getWaveform: request(
    'cache:getWaveform',
    of<
      (
        projectPath: string,
        assetUuid: string,
        assetPath: string,
      ) => HandlerResult<
        {
          peaks: number[]
          rms: number[]
          /** Of long sounds: what `rms` has, in much shorter stretches. */
          fine?: number[]
          duration: number
          sampleRate: number
          v: number
          cached?: boolean
        },
        { tooLarge: boolean }
      >
    >(),
  ),
  getFilmstrip: request(
    'cache:getFilmstrip',
    of<
      (
        projectPath: string,
        assetUuid: string,
        assetPath: string,
        duration: number,
      ) => ListResult<{
        frames: { index: number; time: number; path: string }[]
        duration?: number
        frameCount?: number
        tooLarge?: boolean
      }>
    >(),
  ),
  clear: request(
    'cache:clear',
    of<
      (
        projectPath: string,
        type?: 'thumbnails' | 'waveforms' | 'render',
      ) => HandlerResult<{ deletedCount: number }>
    >(),
  ),
}

export type ProxyProfile = '480p' | '720p' | '1080p'

export const proxyAPI = {
  generate: request(
    'proxy:generate',
    of<
      (
        projectPath: string,
        assetUuid: string,
        assetPath: string,
        profile?: ProxyProfile,
      ) => HandlerResult<{ jobId: string; alreadyQueued?: boolean }>
    >(),
  ),
  /** Ends a job of the queue, also while it runs. */
  cancel: request('proxy:cancel', of<(jobId: string) => HandlerResult>()),
  delete: request('proxy:delete', of<(projectPath: string, assetUuid: string) => HandlerResult>()),
  getQueue: request('proxy:getQueue', of<() => ListResult<{ queue: OpenRecord[] }>>()),
  onProgress: notice('proxy:progress', of<{ jobId: string; progress: number }>()),
  onCompleted: notice(
    'proxy:completed',
    of<{ assetUuid: string; proxyPath: string | null; absProxyPath: string | null; jobId: string }>(),
  ),
  onFailed: notice('proxy:failed', of<{ assetUuid: string; error: string; jobId: string }>()),
}

type ExportResult = HandlerResult<OpenRecord & { outputPath: string }, { cancelled: boolean }>

export const exportAPI = {
  renderPath: request(
    'export:renderPath',
    of<(name?: string | null, projectPath?: string | null) => HandlerResult<{ path: string }>>(),
  ),
  timeline: request(
    'export:timeline',
    of<(projectPath: string | null, outputPath: string, options?: OpenRecord) => ExportResult>(),
  ),
  audio: request(
    'export:audio',
    of<(projectPath: string | null, outputPath: string, options?: OpenRecord) => ExportResult>(),
  ),
  preview: request('export:preview', of<(projectPath: string | null, outputPath: string) => ExportResult>()),
  wysiwyg: request('export:wysiwyg', of<(request: WysiwygExportRequest) => WysiwygExportResult>()),
  /** Tells which film will probably be asked for soon, so that all it needs is ready by then; null: none. */
  prepareWysiwyg: request('export:prepare', of<(film: ExpectedFilm | null) => HandlerResult>()),
  /** Makes a film as soon as those before it are done, also when the page has gone; answers at once. */
  enqueue: request('export:enqueue', of<(order: QueuedExport) => HandlerResult<{ id: string }>>()),
  getQueue: request('export:queue', of<() => ExportQueueJob[]>()),
  /** Takes a film off the list, whether it waits, is being made or is done. */
  cancelQueued: request('export:cancelQueued', of<(id: string) => HandlerResult>()),
  onQueueChanged: notice('export:queueChanged', of<ExportQueueJob[]>()),
  abortWysiwyg: request('export:wysiwygAbort', of<(jobId: string) => HandlerResult>()),
  /** Draws the first frame of the payload's range into a PNG file. */
  stillFrame: request(
    'export:stillFrame',
    of<(payload: ExportTimelinePayload, outputPath: string) => HandlerResult>(),
  ),
  /** `hw` is null when this machine encodes in software. */
  encoderInfo: request(
    'export:encoderInfo',
    of<() => { hw: string | null; ffmpeg: string | null; error?: string }>(),
  ),
  removeRender: request(
    'export:removeRender',
    of<(projectPath: string, filePath: string) => HandlerResult<{ removed: boolean }, { removed: false }>>(),
  ),
  onProgress: notice('export:progress', of<ExportProgressEvent>()),
}

export const audioAPI = {
  needsConform: request(
    'audio:needsConform',
    of<(filePath: string) => { needsConform: boolean; reason: string | null }>(),
  ),
  conform: request(
    'audio:conform',
    of<
      (mediaId: string, inputPath: string, projectPath: string) => HandlerResult<{ conformedPath: string }>
    >(),
  ),
  onConformProgress: notice('audio:conformProgress', of<{ mediaId: string; percent: number }>()),
}

export const multicam = {
  /** How much later than the first recording the others began, by what they hear. Progress in percent. */
  soundOffsets: job(
    'multicam:soundOffsets',
    of<{ input: { clipId: string; path: string }[]; progress: number; result: SyncOffset[] }>(),
  ),
  /** When recordings began: by a camera's clock as HH:MM:SS:FF, by a recorder's in seconds; null where they have none. */
  timecodes: request('multicam:timecodes', of<(paths: string[]) => (string | number | null)[]>()),
}

export const motion = {
  /** How the camera moved while it took a stretch of a film. Progress in percent. */
  camera: job(
    'motion:camera',
    of<{ input: { path: string; start: number; end: number }; progress: number; result: CameraMotion }>(),
  ),
  /** Where a place of the picture at `from` goes until the end of the stretch, and was before. Percent of the picture. */
  point: job(
    'motion:point',
    of<{
      input: { path: string; start: number; end: number; from: number; x: number; y: number }
      progress: number
      result: PointTrack
    }>(),
  ),
  /** Likewise for the four corners of a flat surface, clockwise from the top left. */
  plane: job(
    'motion:plane',
    of<{
      input: { path: string; start: number; end: number; from: number; corners: Point[] }
      progress: number
      result: PlaneTrack
    }>(),
  ),
  /** Writes a copy of the stretch in which what lies inside of an outline at `from` is gone. */
  fill: job(
    'motion:fill',
    of<{
      input: { path: string; start: number; end: number; from: number; hole: Point[]; output: string }
      progress: number
      result: { start: number; seconds: number }
    }>(),
  ),
  /** The outline of a thing that was painted over in the picture at `from`, in every picture of the stretch. */
  cutOut: job(
    'motion:cutOut',
    of<{
      input: { path: string; start: number; end: number; from: number } & PaintedThing
      progress: number
      result: ThingTrack
    }>(),
  ),
  /** Where most of the picture moves, or where the face is that matters, over the time of the stretch. */
  focus: job(
    'motion:focus',
    of<{
      input: { path: string; start: number; end: number; on: 'motion' | 'face' }
      progress: number
      result: FocusPlace[]
    }>(),
  ),
  /** How light the faces are, over the time of the stretch. */
  faceLight: job(
    'motion:faceLight',
    of<{
      input: { path: string; start: number; end: number }
      progress: number
      result: FaceLight[]
    }>(),
  ),
}

export const reverseClip = {
  process: request(
    'reverseClip:process',
    of<
      (
        jobId: string,
        sourcePath: string,
        options: OpenRecord,
        projectPath: string,
      ) => { success: true; cached: boolean; outputPath: string; relativePath: string; duration: number }
    >(),
  ),
  cancel: request('reverseClip:cancel', of<(jobId: string) => HandlerResult>()),
  onProgress: notice('reverseClip:progress', of<{ jobId: string; progress: number }>()),
  onComplete: notice('reverseClip:complete', of<{ jobId: string; success: true } & OpenRecord>()),
  onError: notice('reverseClip:error', of<{ jobId: string; error: string }>()),
}

export const ffmpeg = {
  missingFrom: request(
    'ffmpeg:missingFrom',
    of<
      (
        filePath: string,
      ) => HandlerResult<{ /** Null for a whole file, 0 for a picture. */ from: number | null }>
    >(),
  ),
  getMetadata: request('ffmpeg:getMetadata', of<(filePath: string) => HandlerResult<MediaFacts>>()),
  measureLoudness: request(
    'ffmpeg:measureLoudness',
    of<
      (
        filePath: string,
        stretch?: { startS?: number; endS?: number },
      ) => HandlerResult<{ lufs: number; peakDb: number }>
    >(),
  ),
  probeAudio: request('ffmpeg:probeAudio', of<(filePath: string) => HandlerResult<AudioVerdict>>()),
  normalizeAudio: request(
    'ffmpeg:normalizeAudio',
    of<
      (
        filePath: string,
        opts?: { targetLufs?: number; truePeak?: number },
      ) => HandlerResult<{ inputLufs: number; outputLufs: number; skipped?: boolean }>
    >(),
  ),
  measureMotion: request(
    'ffmpeg:measureMotion',
    of<(filePath: string, opts?: { width?: number; height?: number }) => HandlerResult<MotionScore>>(),
  ),
  measurePictureBox: request(
    'ffmpeg:measurePictureBox',
    of<
      (
        filePath: string,
        opts?: { fps?: number; width?: number; crops?: boolean },
      ) => HandlerResult<{ box: PictureBox | null; reason?: string }>
    >(),
  ),
}
