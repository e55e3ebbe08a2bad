import { mkdtemp, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import type { ExportTimelinePayload } from '@/common/project'
import { concatList, createSerialQueue, resolveFfmpegPath, runJob, writeWhole } from '@/host/media'
import { messageOf } from '@/host/utils'
import type { Shell } from '@/platform/shell'
import { captureWindow } from './captureWindow'
import { AbortedError, codeOrElse, throwIfAborted, withCode } from './failures'
import { createFramePlan, type FramePlan, type Stretch } from './framePlan'
import { prepareIntraProxies } from './intraProxy'
import { buildConcatArgs, buildFfmpegArgs, shardCount } from './wysiwygEncode'
import { type ExportWindow, mountExportWindow } from './wysiwygWindow'

const DEFAULT_FRAME_TIMEOUT_MS = 30_000

export interface CaptureJob {
  timeline: ExportTimelinePayload
  /** Pixels of the film. */
  width: number
  height: number
  fps: number
  /** FFmpeg's name of the encoder when its options are given, otherwise a codec word. */
  codec?: string
  encoderArgs?: string[]
  outputPath: string
  jobId: string
  shards?: number
  shardCap?: number
  frameTimeoutMs?: number
  /** Where copies of sources that the windows can't draw are kept; without it there are none. */
  intraCacheDir?: string
}

export interface CaptureDone {
  event: 'done'
  ok: true
  bytes: number
  ms: number
  framesPerSec: number | null
  shards: number
  audioMissing: boolean
  audioSkipped: string[]
  frozen: boolean
  staleFrames: number
  movingFrames: number | null
  encoder: string
}

export type CaptureEvent =
  | { event: 'prepare'; done: number; total: number; name: string }
  | { event: 'mounted'; totalFrames: number }
  | { event: 'audio'; haveAudio: boolean }
  | { event: 'progress'; frame: number; total: number }

export interface CaptureSink {
  write(event: CaptureEvent): void
  end(event: CaptureDone): void
}

export interface CaptureOptions {
  shell: Shell
  signal?: AbortSignal
}

type Log = (message: string) => void

/** The payload for the windows, as JSON, with files that they can draw. */
async function drawable(
  { timeline, intraCacheDir, jobId }: CaptureJob,
  sink: CaptureSink,
  log: Log,
  signal: AbortSignal,
) {
  if (!intraCacheDir) return JSON.stringify(timeline)
  const { payload, proxied } = await prepareIntraProxies(timeline, {
    ...{ cacheDir: intraCacheDir, ffmpeg: resolveFfmpegPath(), log, signal },
    onProgress: (done, total, name) => sink.write({ event: 'prepare', done, total, name }),
  })
  if (proxied.length > 0) log(`capture ${jobId}: ${proxied.length} source(s) on intra intermediates`)
  return JSON.stringify(payload)
}

const isFrozen = (total: number, moving: number) => total > 90 && moving < total / 10
const progressStep = (total: number) => Math.max(1, Math.min(Math.floor(total / 50), 25))

/** Renders a timeline with the editor's own preview, in several windows at once. */
export async function runCapture(job: CaptureJob, sink: CaptureSink, log: Log, options: CaptureOptions) {
  const { shell, signal } = options
  const { outputPath, jobId, width, height, fps } = job
  const timeoutMs = job.frameTimeoutMs || DEFAULT_FRAME_TIMEOUT_MS
  const started = performance.now()
  const folder = await mkdtemp(join(tmpdir(), `duz-capture-${process.pid}-`))
  const stop = new AbortController()
  const onAbort = () => stop.abort()
  signal?.addEventListener('abort', onAbort)

  const windows = new Set<ExportWindow>()
  const releases: Promise<unknown>[] = []
  const release = (window: ExportWindow) => {
    if (windows.delete(window)) releases.push(window.release())
  }
  stop.signal.addEventListener('abort', () => {
    for (const window of windows) release(window)
  })
  let runs: Promise<void>[] = []

  const extension = extname(outputPath)
  const segmentPath = ({ from }: Stretch) => `${outputPath}.seg${String(from).padStart(6, '0')}${extension}`
  let plan: FramePlan | undefined
  let total = 0
  let [captured, moving, stale, shards] = [0, 1, 0, 0]

  try {
    throwIfAborted(signal)
    const payload = drawable(job, sink, log, stop.signal)
    payload.catch(() => {})
    const estimate = Math.max(1, Math.ceil((Number(job.timeline.durationSec) || 0) * fps))
    const wanted = shardCount(estimate, job.shards, { cap: job.shardCap })

    const failures: unknown[] = []
    const runWindow = async (number: number) => {
      let window: ExportWindow
      try {
        window = await mountExportWindow(shell, {
          payload,
          width,
          height,
          timeoutMs,
          signal: stop.signal,
          log: (message) => log(`window ${number}: ${message}`),
        })
      } catch (error) {
        throwIfAborted(stop.signal)
        failures.push(error)
        log(
          `capture ${jobId}: window ${number} of ${wanted} could not show the footage (${messageOf(error)})`,
        )
        return
      }
      windows.add(window)
      if (stop.signal.aborted) return release(window)
      if (!plan) {
        total = Math.max(1, Number(window.meta.totalFrames) || 1)
        plan = createFramePlan(total, wanted)
        log(`capture ${jobId}: ${total} frames at ${fps} fps, ${width}x${height}`)
        sink.write({ event: 'mounted', totalFrames: total })
      }
      shards++
      const step = progressStep(total)
      stale += await captureWindow(window, {
        plan,
        timeoutMs,
        signal: stop.signal,
        log: (message) => log(`window ${number}: ${message}`),
        argsFor: (stretch) =>
          buildFfmpegArgs({
            ...job,
            dst: segmentPath(stretch),
            frameFormat: window.frameFormat,
          }),
        onFrame(moved) {
          captured++
          if (moved) moving++
          if (captured % step === 0 || captured === total)
            sink.write({ event: 'progress', frame: captured, total })
        },
      }).catch((error) => {
        throw window.state.gone
          ? withCode(`${window.state.gone} — capture lost the page (${messageOf(error)})`, 'ENCODE_FAILED')
          : error
      })
      release(window)
    }
    runs = Array.from({ length: wanted }, (_, i) => runWindow(i + 1))
    await Promise.all(runs)
    if (!plan) throw failures[0]

    const listPath = join(folder, 'concat.txt')
    await writeFile(
      listPath,
      concatList(
        plan.stretches.map((stretch) => ({
          path: segmentPath(stretch),
          duration: (stretch.to - stretch.from) / fps,
        })),
      ),
    )
    await writeWhole(outputPath, (dst) => runJob(buildConcatArgs({ listPath, dst }), { signal }))

    const { size: bytes } = await stat(outputPath)
    const ms = Math.round(performance.now() - started)
    sink.end({
      event: 'done',
      ok: true,
      bytes,
      ms,
      framesPerSec: ms > 0 ? Math.round((total / ms) * 10_000) / 10 : null,
      shards,
      audioMissing: false,
      audioSkipped: [],
      frozen: isFrozen(total, moving),
      staleFrames: stale,
      movingFrames: moving,
      encoder: job.codec ?? 'libx264',
    })
  } catch (error) {
    throw signal?.aborted ? new AbortedError() : withCode(error, codeOrElse(error, 'ENCODE_FAILED'))
  } finally {
    stop.abort()
    signal?.removeEventListener('abort', onAbort)
    await Promise.allSettled(runs)
    await Promise.allSettled(releases)
    for (const stretch of plan?.stretches ?? []) await rm(segmentPath(stretch), { force: true })
    await rm(folder, { recursive: true, force: true })
  }
}

const queue = createSerialQueue(1)
let running = 0

/** Whether a capture runs; one that only waits does not count. */
export const isBusy = () => running > 0

/** One capture at a time for the whole application: each takes all cores. */
export const runCaptureExclusive: typeof runCapture = (job, sink, log, options) => {
  const { signal } = options
  let isWaiting = true
  const ended = queue.enqueue(async () => {
    isWaiting = false
    throwIfAborted(signal)
    running++
    try {
      await runCapture(job, sink, log, options)
    } finally {
      running--
    }
  })
  // Whoever gives up in the queue need not wait for their turn.
  const givenUp = new Promise<never>((_, reject) => {
    signal?.addEventListener('abort', () => isWaiting && reject(new AbortedError()))
  })
  return Promise.race([ended, givenUp])
}
