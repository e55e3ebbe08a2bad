/*
 * Declares what pages can ask of the engines that the host runs, and what they hear back. Each
 * `family` joins calls under one channel prefix: a `request` has one answer, a `job` also has
 * progress, and a `notice` comes from the host unasked. `packedRequest` turns the caller's
 * arguments into the list that is sent. Failures differ between families: many answer with a
 * `ServiceResult`, others with a status or null, so a caller has to look at the type of each call.
 */
import type { AnalysisAnswer, AnalysisRuntime } from '@/common/analysis'
import type { GpuFitWarning, GpuTenant } from '@/common/generation'
import type { HandlerResult, ServiceResult } from '@/common/results'
import { family, job, keyedNotice, notice, of, packedRequest, request } from '../kinds'
import type { AttentionAnswer, AttentionMode, ComfyServerStatus, ComfyStart } from './comfy'
import type { EngineStatus, OpenRecord } from './records'

/** What the host starts as child processes. */

type Engine = ServiceResult<OpenRecord, OpenRecord>

/**
 * A start that fails can arrive as an ordinary answer: `ComfyStart` is either the full status or
 * `running: false` with an `error`. Callers have to look at the answer and not just wait for it.
 */
export const comfy = family('comfy:', {
  status: request<[], ComfyServerStatus>(),
  start: request<[], ComfyStart>(),
  stop: request<[], ServiceResult<{ stopped: boolean }>>(),
  restart: request<[], ComfyStart>(),
  ensureAttention: request<[mode: AttentionMode], AttentionAnswer, 'ensure-attention'>('ensure-attention'),
  getLog: request<[], { log: string }>(),
})

/** A request to the editing backend, which the host sends with its key. */
export interface DuzQuestion {
  path: string
  method?: 'GET' | 'POST' | 'DELETE'
  json?: unknown
  /** Tries another backend than the one that is set. */
  place?: { baseUrl: string; key: string }
}

/**
 * An answer with an error status, such as 404, has the first form; only 0 stands for no answer. As
 * `number` includes 0, comparing with 0 does not single out the second form for the compiler,
 * whereas `'code' in reply` does.
 */
export type DuzReply =
  | { status: number; body: unknown }
  /** Nobody was asked, or nobody answered. */
  | { status: 0; code: 'NO_CREDS' | 'NETWORK_ERROR'; error: string }

/**
 * `ask` reports a missing key or a dead network as its result, in the form of `DuzReply`.
 * `baseUrl` and `apiKey` can be null and need a check before use.
 */
export const duzAPI = family('duz:', {
  ask: job<{ input: DuzQuestion; progress: undefined; result: DuzReply }>(),
  health: request<[payload?: { target?: 'app' | 'gateway' }], ServiceResult<OpenRecord, OpenRecord>>(),
  status: request<[], EngineStatus>(),
  baseUrl: request<[], string | null>(),
  apiKey: request<[], string | null>(),
  start: request<[], EngineStatus>(),
  stop: request<[], ServiceResult>(),
  getLog: request<[], ServiceResult<{ content: string }>>(),
  onStatusEvent: notice<EngineStatus, 'status'>('status'),
})

/**
 * Close to `duzAPI`, but not interchangeable with it: `getLog` answers the bare text here, and a
 * `ServiceResult` with `content` there.
 */
export const zqapi = family('zqapi:', {
  start: request<[], EngineStatus>(),
  stop: request<[], unknown>(),
  status: request<[], EngineStatus>(),
  baseUrl: request<[], string | null>(),
  getLog: request<[], string>(),
  onStatusEvent: notice<EngineStatus, 'status'>('status'),
})

/**
 * `utilMean` can answer null, so check before reading `mean` or `peak`.
 */
export const gpuFit = family('gpu-fit:', {
  check: request<[model: string], boolean>(),
  tenants: request<[], GpuTenant[]>(),
  busy: request<[label: string, on: boolean], string[]>(),
  utilMean: request<[t0: number, t1: number], { mean: number; peak: number; n: number } | null>(),
  onWarning: notice<GpuFitWarning>(),
})

/**
 * The caller names the job in the payload of `analyze` or `ensureRuntime`, and the notices carry a
 * `jobId` as well, so several jobs can be told apart.
 */
type JobNotice = { jobId: string } & OpenRecord

/** These fail with their message instead of answering one. */
export const vdm2 = family('vdm2:', {
  status: request<
    [],
    {
      ok: boolean
      runtime: AnalysisRuntime
      /**
       * Two separate flags: an engine can be running and not yet ready.
       */
      engine: { running: boolean; ready: boolean; info: unknown }
    }
  >(),
  warm: request<[], { warmed: boolean; reason?: string }>(),
  ensureRuntime: request<
    [payload: { jobId: string; tiers?: string[] }],
    { tiers: string[]; installed: string[] },
    'ensure-runtime'
  >('ensure-runtime'),
  analyze: request<[payload: { jobId: string; source: string } & OpenRecord], AnalysisAnswer>(),
  cancel: request<[payload: { jobId: string }], { cancelled: boolean; reason?: string }>(),
  getLog: request<[], { log: string }, 'get-log'>('get-log'),
  faceBoxes: request<
    [payload: { items: OpenRecord[] }],
    { results: OpenRecord; error?: string },
    'face-boxes'
  >('face-boxes'),
  /** The record's text as bytes: one of a long film has tens of megabytes. */
  readRecord: request<[payload: { jsonPath: string }], Uint8Array, 'read-record'>('read-record'),
  writeArtifact: request<
    [payload: { outDir: string; name: string; content: string }],
    { path: string; bytes: number },
    'write-artifact'
  >('write-artifact'),
  purgeRuntime: request<[], { purged: boolean }, 'purge-runtime'>('purge-runtime'),
  /** Lets the user choose the interpreter that runs the engine. */
  choosePython: request<[], HandlerResult<{ chosen: boolean }>, 'choose-python'>('choose-python'),
  release: request<[], { released: boolean; reason?: string }>(),
  onProgress: keyedNotice<JobNotice>(),
  onDone: keyedNotice<JobNotice>(),
  onError: keyedNotice<JobNotice>(),
  onLog: keyedNotice<JobNotice>(),
})

/**
 * `health()` without options sends `[{}]`, so the host gets an object either way. `voices` carries
 * its list in both forms of the result.
 */
export const voiceStudio = family('voiceStudio:', {
  health: packedRequest(of<(opts?: { start?: boolean }) => Engine>(), (opts) => [opts ?? {}]),
  voices: request<[], ServiceResult<{ voices: OpenRecord[] }, { voices: OpenRecord[] }>>(),
  speak: request<
    [payload: OpenRecord],
    ServiceResult<{ data: Uint8Array; durationS: number; sampleRate: number; model: string }>
  >(),
  unload: request<[], Engine>(),
})

export interface NarrationLine {
  /**
   * Comes back in the answer of `join`, under `lines` with its times or under `skipped` with its
   * error.
   */
  id: string
  data?: Uint8Array
  path?: string
  pauseAfterS?: number
}

export interface NarrationRequest {
  lines: NarrationLine[]
  leadInS?: number
  defaultPauseS?: number
  outDir?: string
  wavName?: string
  mp4Name?: string
}

/**
 * Success does not mean that everything was made. The WAV is there, but `mp4Path` and `mp4Bytes`
 * may be null, with the reason in `mp4Error`, and single lines may stand in `skipped`.
 */
export const narration = family('narration:', {
  join: request<
    [payload: NarrationRequest],
    ServiceResult<{
      wavPath: string
      wavSize: number
      mp4Path: string | null
      mp4Error?: string
      mp4Bytes: Uint8Array | null
      durationS: number
      sampleRate: number
      lines: { id: string; start_s: number; end_s: number }[]
      skipped: { id: string; error: string }[]
    }>
  >(),
})

/**
 * The packers build the one object that is sent: `install('a')` sends `[{ model: 'a' }]`, and
 * `install('a', 'r1')` adds `request: 'r1'`. `cancelInstall` sends the same two values as plain
 * arguments. In `pureRef` the path is spread last, so nothing in `opts` can replace it.
 */
export const voices = family('voices:', {
  probe: request<[], Engine>(),
  /** `request` names this one wish for the model: others may wait for the same. */
  install: packedRequest(of<(model: string, request?: string) => Engine>(), (model, request) => [
    { model, ...(request && { request }) },
  ]),
  cancelInstall: request<[model: string, request?: string], boolean>(),
  speak: request<[payload: OpenRecord], Engine>(),
  sample: packedRequest(of<(voice: string) => Engine>(), (voice) => [{ voice }]),
  cleanRef: packedRequest(of<(path: string) => Engine>(), (path) => [{ path }]),
  pureRef: packedRequest(of<(path: string, opts?: { anchorPath?: string }) => Engine>(), (path, opts) => [
    { ...opts, path },
  ]),
  mouthActivity: request<[payload: OpenRecord], Engine>(),
  unload: request<[], Engine>(),
  onProgress: notice<OpenRecord>(),
})

/**
 * `onProgress` serves the whole family, and its open record does not promise a field that says
 * which call it belongs to.
 */
export const lipsync = family('lipsync:', {
  probe: request<[], Engine>(),
  install: request<[], Engine>(),
  sync: request<[payload: OpenRecord], Engine>(),
  unload: request<[], Engine>(),
  onProgress: notice<OpenRecord>(),
})

/**
 * `cancel` takes no name of a job, so a caller cannot pick out one of several calls.
 */
export const blockout = family('blockout:', {
  probe: request<[], Engine>(),
  install: request<[], Engine>(),
  render: request<[payload: OpenRecord], Engine>(),
  plan: request<[payload: OpenRecord], Engine>(),
  concat: request<[payload: OpenRecord], Engine>(),
  /** Ends what is being drawn or loaded. */
  cancel: request<[], boolean>(),
  onProgress: notice<OpenRecord>(),
})

/**
 * `acquire` may answer null, and `release` accepts null, so a caller can hand back whatever it got
 * without a check. A lease is given back by its id, which therefore has to be kept until the work
 * is over.
 */
export const gpuLease = family('gpuLease:', {
  acquire: request<[label?: string], string | null>(),
  release: request<[id: string | null], void>(),
})
