import type { AnalysisAnswer, AnalysisRuntime } from '@/common/analysis'
import type { GpuFitWarning, GpuTenant } from '@/common/generation'
import type { HandlerResult, ServiceResult } from '@/common/results'
import { job, keyedNotice, notice, of, packedRequest, request } from '../kinds'
import type { AttentionAnswer, AttentionMode, ComfyServerStatus, ComfyStart } from './comfy'
import type { EngineStatus, OpenRecord } from './records'

/** What the host starts as child processes. */

type Engine = ServiceResult<OpenRecord, OpenRecord>

export const comfy = {
  status: request('comfy:status', of<() => ComfyServerStatus>()),
  start: request('comfy:start', of<() => ComfyStart>()),
  stop: request('comfy:stop', of<() => ServiceResult<{ stopped: boolean }>>()),
  restart: request('comfy:restart', of<() => ComfyStart>()),
  ensureAttention: request('comfy:ensure-attention', of<(mode: AttentionMode) => AttentionAnswer>()),
  getLog: request('comfy:getLog', of<() => { log: string }>()),
}

/** A request to the editing backend, which the host sends with its key. */
export interface DuzQuestion {
  path: string
  method?: 'GET' | 'POST' | 'DELETE'
  json?: unknown
  /** Tries another backend than the one that is set. */
  place?: { baseUrl: string; key: string }
}

export type DuzReply =
  | { status: number; body: unknown }
  /** Nobody was asked, or nobody answered. */
  | { status: 0; code: 'NO_CREDS' | 'NETWORK_ERROR'; error: string }

export const duzAPI = {
  ask: job('duz:ask', of<{ input: DuzQuestion; progress: undefined; result: DuzReply }>()),
  health: request(
    'duz:health',
    of<(payload?: { target?: 'app' | 'gateway' }) => ServiceResult<OpenRecord, OpenRecord>>(),
  ),
  status: request('duz:status', of<() => EngineStatus>()),
  baseUrl: request('duz:baseUrl', of<() => string | null>()),
  apiKey: request('duz:apiKey', of<() => string | null>()),
  start: request('duz:start', of<() => EngineStatus>()),
  stop: request('duz:stop', of<() => ServiceResult>()),
  getLog: request('duz:getLog', of<() => ServiceResult<{ content: string }>>()),
  onStatusEvent: notice('duz:status', of<EngineStatus>()),
}

export const zqapi = {
  start: request('zqapi:start', of<() => EngineStatus>()),
  stop: request('zqapi:stop', of<() => unknown>()),
  status: request('zqapi:status', of<() => EngineStatus>()),
  baseUrl: request('zqapi:baseUrl', of<() => string | null>()),
  getLog: request('zqapi:getLog', of<() => string>()),
  onStatusEvent: notice('zqapi:status', of<EngineStatus>()),
}

export const gpuFit = {
  check: request('gpu-fit:check', of<(model: string) => boolean>()),
  tenants: request('gpu-fit:tenants', of<() => GpuTenant[]>()),
  busy: request('gpu-fit:busy', of<(label: string, on: boolean) => string[]>()),
  utilMean: request(
    'gpu-fit:utilMean',
    of<(t0: number, t1: number) => { mean: number; peak: number; n: number } | null>(),
  ),
  onWarning: notice('gpu-fit:warning', of<GpuFitWarning>()),
}

type JobNotice = { jobId: string } & OpenRecord

/** These fail with their message instead of answering one. */
export const vdm2 = {
  status: request(
    'vdm2:status',
    of<
      () => {
        ok: boolean
        runtime: AnalysisRuntime
        engine: { running: boolean; ready: boolean; info: unknown }
      }
    >(),
  ),
  warm: request('vdm2:warm', of<() => { warmed: boolean; reason?: string }>()),
  ensureRuntime: request(
    'vdm2:ensure-runtime',
    of<(payload: { jobId: string; tiers?: string[] }) => { tiers: string[]; installed: string[] }>(),
  ),
  analyze: request(
    'vdm2:analyze',
    of<(payload: { jobId: string; source: string } & OpenRecord) => AnalysisAnswer>(),
  ),
  cancel: request(
    'vdm2:cancel',
    of<(payload: { jobId: string }) => { cancelled: boolean; reason?: string }>(),
  ),
  getLog: request('vdm2:get-log', of<() => { log: string }>()),
  faceBoxes: request(
    'vdm2:face-boxes',
    of<(payload: { items: OpenRecord[] }) => { results: OpenRecord; error?: string }>(),
  ),
  /** The record's text as bytes: one of a long film has tens of megabytes. */
  readRecord: request('vdm2:read-record', of<(payload: { jsonPath: string }) => Uint8Array>()),
  writeArtifact: request(
    'vdm2:write-artifact',
    of<(payload: { outDir: string; name: string; content: string }) => { path: string; bytes: number }>(),
  ),
  purgeRuntime: request('vdm2:purge-runtime', of<() => { purged: boolean }>()),
  /** Lets the user choose the interpreter that runs the engine. */
  choosePython: request('vdm2:choose-python', of<() => HandlerResult<{ chosen: boolean }>>()),
  release: request('vdm2:release', of<() => { released: boolean; reason?: string }>()),
  onProgress: keyedNotice('vdm2:progress', of<JobNotice>()),
  onDone: keyedNotice('vdm2:done', of<JobNotice>()),
  onError: keyedNotice('vdm2:error', of<JobNotice>()),
  onLog: keyedNotice('vdm2:log', of<JobNotice>()),
}

export const voiceStudio = {
  health: packedRequest('voiceStudio:health', of<(opts?: { start?: boolean }) => Engine>(), (opts) => [
    opts ?? {},
  ]),
  voices: request(
    'voiceStudio:voices',
    of<() => ServiceResult<{ voices: OpenRecord[] }, { voices: OpenRecord[] }>>(),
  ),
  speak: request(
    'voiceStudio:speak',
    of<
      (
        payload: OpenRecord,
      ) => ServiceResult<{ data: Uint8Array; durationS: number; sampleRate: number; model: string }>
    >(),
  ),
  unload: request('voiceStudio:unload', of<() => Engine>()),
}

export interface NarrationLine {
  id: string
  data?: Uint8Array
  path?: string
  pauseAfterS?: number
}

export const narration = {
  join: request(
    'narration:join',
    of<
      (payload: {
        lines: NarrationLine[]
        leadInS?: number
        defaultPauseS?: number
        outDir?: string
        wavName?: string
        mp4Name?: string
      }) => ServiceResult<{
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
  ),
}

export const voices = {
  probe: request('voices:probe', of<() => Engine>()),
  /** `request` names this one wish for the model: others may wait for the same. */
  install: packedRequest(
    'voices:install',
    of<(model: string, request?: string) => Engine>(),
    (model, request) => [{ model, ...(request && { request }) }],
  ),
  cancelInstall: request('voices:cancelInstall', of<(model: string, request?: string) => boolean>()),
  speak: request('voices:speak', of<(payload: OpenRecord) => Engine>()),
  sample: packedRequest('voices:sample', of<(voice: string) => Engine>(), (voice) => [{ voice }]),
  cleanRef: packedRequest('voices:cleanRef', of<(path: string) => Engine>(), (path) => [{ path }]),
  pureRef: packedRequest(
    'voices:pureRef',
    of<(path: string, opts?: { anchorPath?: string }) => Engine>(),
    (path, opts) => [{ ...opts, path }],
  ),
  mouthActivity: request('voices:mouthActivity', of<(payload: OpenRecord) => Engine>()),
  unload: request('voices:unload', of<() => Engine>()),
  onProgress: notice('voices:progress', of<OpenRecord>()),
}

export const lipsync = {
  probe: request('lipsync:probe', of<() => Engine>()),
  install: request('lipsync:install', of<() => Engine>()),
  sync: request('lipsync:sync', of<(payload: OpenRecord) => Engine>()),
  unload: request('lipsync:unload', of<() => Engine>()),
  onProgress: notice('lipsync:progress', of<OpenRecord>()),
}

export const blockout = {
  probe: request('blockout:probe', of<() => Engine>()),
  install: request('blockout:install', of<() => Engine>()),
  render: request('blockout:render', of<(payload: OpenRecord) => Engine>()),
  plan: request('blockout:plan', of<(payload: OpenRecord) => Engine>()),
  concat: request('blockout:concat', of<(payload: OpenRecord) => Engine>()),
  /** Ends what is being drawn or loaded. */
  cancel: request('blockout:cancel', of<() => boolean>()),
  onProgress: notice('blockout:progress', of<OpenRecord>()),
}

export const gpuLease = {
  acquire: request('gpuLease:acquire', of<(label?: string) => string | null>()),
  release: request('gpuLease:release', of<(id: string | null) => void>()),
}
