import { copyFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { type AnalysisAnswer, safeId } from '@/common/analysis'
import { mayFail } from '@/common/basics'
import { withCard } from '@/host/engines/card'
import { EngineError } from '@/host/engines/child'
import {
  createKeyedQueue,
  ensureFolder,
  expectFile,
  isEqualOrUnder,
  messageOf,
  replaceFile,
} from '@/host/ground'
import type { Sender } from '@/host/handlers'
import { heardFrom, streamsOf } from '@/host/media'
import { validatePath } from '@/host/paths'
import { homeDir, outputDir } from './paths'
import * as runtime from './runtime'
import { getSidecar } from './sidecar'

export interface AnalysisRequest {
  source: string
  mediaId?: string
  projectPath?: string
  outDir?: string
  [field: string]: unknown
}

type Kind = 'analyze' | 'install' | 'doctor'

interface Job {
  controller: AbortController
  kind: Kind
  /** What it reads and where it writes. */
  places: readonly (string | undefined)[]
  startedAt?: number
}

const STOP_WITHIN_MS = 4000

const active = new Map<string, Job>()
/** Something was installed since the engine started: it starts anew once it has nothing to do. */
let isOutdated = false

const waiting = new Set<() => void>()

async function startAnew() {
  if (!isOutdated || getSidecar().busy()) return
  isOutdated = false
  await getSidecar().stop()
  for (const go of waiting) go()
  waiting.clear()
}

/** Whoever had something installed for an analysis has it: what still runs without it ends first. */
async function untilUpToDate(signal: AbortSignal) {
  await startAnew()
  if (isOutdated)
    await new Promise<void>((go) => {
      waiting.add(go)
      signal.addEventListener('abort', () => go(), { once: true })
    })
  signal.throwIfAborted()
}

/** Analyses of one file write the same folder; those of different files run at once. */
const analysisQueue = createKeyedQueue()
const installQueue = createKeyedQueue()

export const fileKeyOf = ({ outDir, mediaId, source }: Partial<AnalysisRequest>, jobId: string) =>
  String(outDir || mediaId || source || jobId)

function track<T>(
  jobId: string,
  kind: Kind,
  key: string,
  work: (signal: AbortSignal) => Promise<T>,
  places: Job['places'] = [],
) {
  if (active.has(jobId)) throw new Error(`VDM2 job "${jobId}" is already running`)
  const job: Job = { controller: new AbortController(), kind, places }
  active.set(jobId, job)
  const queue = kind === 'analyze' ? analysisQueue : installQueue
  return queue
    .enqueue(key, () => {
      if (job.controller.signal.aborted) throw new EngineError('Cancelled before starting', 'ECANCELLED')
      job.startedAt = Date.now()
      return work(job.controller.signal)
    })
    .finally(() => active.delete(jobId))
}

/** Events of a job go to the window that asked for it; one that has closed misses them. */
const emitter =
  (sender: Sender, jobId: string) =>
  (event: 'progress' | 'log' | 'done' | 'error', payload: object): void =>
    sender.notifyKey(`vdm2:${event}`, jobId, { ...payload, jobId })

export async function analyze(
  sender: Sender,
  jobId: string,
  params: AnalysisRequest,
): Promise<AnalysisAnswer> {
  const work = async (signal: AbortSignal) => {
    const emit = emitter(sender, jobId)
    const sidecar = getSidecar()
    const forward = (text: string) => emit('log', { text })
    sidecar.on('log', forward)
    try {
      // An identifier or a project of a page may lead outside as well as a folder may.
      const outDir = await validatePath(
        params.outDir || outputDir(params.projectPath, params.mediaId || jobId),
      )
      const source = await validatePath(params.source)
      await expectFile(source)
      await ensureFolder(dirname(outDir))
      await untilUpToDate(signal)
      const availableTiers = await runtime.installedTiers()
      // What can't be read is told by the engine.
      const { microphones } = await streamsOf(source).catch(() => ({ microphones: 1 }))
      const heard = microphones !== 1 ? heardFrom(microphones) : undefined
      const request = { ...params, source, outDir, availableTiers, heard }
      const result = await withCard(`analysis ${jobId}`, () =>
        sidecar.request<AnalysisAnswer>(jobId, 'analyze', request, {
          signal,
          onProgress: (message) => emit('progress', message),
        }),
      )
      const keptPath = await keepRecord(result.jsonPath, params.mediaId)
      const answer = keptPath ? { ...result, keptPath } : result
      emit('done', answer)
      return answer
    } catch (error) {
      const { code, traceback } = error as EngineError
      emit('error', { message: messageOf(error), code: code ?? 'EENGINE', traceback })
      throw error
    } finally {
      sidecar.off('log', forward)
      await startAnew()
    }
  }
  const { source, outDir, projectPath } = params
  return track(jobId, 'analyze', fileKeyOf(params, jobId), work, [source, outDir, projectPath])
}

export const ensureRuntime = async (sender: Sender, jobId: string, { tiers }: { tiers?: string[] } = {}) =>
  track(jobId, 'install', '', async (signal) => {
    const emit = emitter(sender, jobId)
    const result = await runtime.ensureRuntime({
      tiers: tiers ?? ['core'],
      signal,
      onProgress: (progress) => emit('progress', progress),
      onLog: (text) => emit('log', { text }),
    })
    // The one that runs may have another interpreter, and doesn't know what is new.
    if (result.installed.length > 0) isOutdated = true
    await startAnew()
    emit('done', result)
    return result
  })

export const doctor = async (sender: Sender, jobId: string) =>
  track(jobId, 'doctor', '', async (signal) => {
    const answer = await getSidecar().request<object>(jobId, 'doctor', {}, { signal })
    emitter(sender, jobId)('done', answer)
    return answer
  })

export function cancel(jobId: string) {
  const job = active.get(jobId)
  // A cancel that meets the job's own end is normal.
  if (!job) return { cancelled: false, reason: 'not-found' }
  job.controller.abort()
  return { cancelled: true, kind: job.kind, wasRunning: job.startedAt !== undefined }
}

/** For a project that is about to leave its place: nobody would find what an analysis of it finds. */
export function cancelWithin(folder: string) {
  for (const { controller, places } of active.values())
    if (places.some((place) => place && isEqualOrUnder(place, folder))) controller.abort()
}

export async function shutdown() {
  for (const { controller } of active.values()) controller.abort()
  await getSidecar()
    .stop({ timeoutMs: STOP_WITHIN_MS })
    .catch(() => {})
}

export const keepDir = () => join(homeDir(), 'keep')

/** Keeps the record where no sweep comes by, for the next analysis of the same file. */
export async function keepRecord(
  jsonPath?: string,
  mediaId?: string,
  root = keepDir(),
): Promise<string | null> {
  if (!jsonPath || !mediaId) return null
  const kept = join(root, safeId(mediaId), 'vdm2.json')
  if (resolve(jsonPath) === resolve(kept)) return jsonPath
  return mayFail(`[vdm2] could not keep the record of ${safeId(mediaId)}:`, async () => {
    await replaceFile(kept, (part) => copyFile(jsonPath, part))
    return kept
  })
}
