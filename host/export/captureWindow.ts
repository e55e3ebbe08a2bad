import type { ExportSurfaceStats } from '@/common/export'
import { messageOf } from '@/host/utils'
import { throwIfAborted, withTimeout } from './failures'
import type { FramePlan, Stretch } from './framePlan'
import type { ExportWindow } from './wysiwygWindow'

/** An encoder may have many pictures in hand when its input ends. */
const ENCODE_TIMEOUT_MS = 180_000

export interface CaptureWindowOptions {
  plan: FramePlan
  timeoutMs: number
  /** FFmpeg's arguments for the file of a stretch. */
  argsFor(stretch: Stretch): string[]
  onFrame(moved: boolean): void
  log(message: string): void
  signal?: AbortSignal
}

/** What an expression of the page threw, without the page's own stack. */
const reasonOf = (error: unknown) =>
  messageOf(error)
    .split('\n', 1)[0]!
    .replace(/^(\w*Error: )+/, '')

/** Asks the page for a frame, a second time when it did not come: a film with a wrong picture would be worse. */
async function settleFrame({ window, state }: ExportWindow, frame: number, options: CaptureWindowOptions) {
  const { timeoutMs, log, signal } = options
  const ask = () =>
    withTimeout(window.evaluate(`__exporter.seekToFrame(${frame})`), timeoutMs, `frame ${frame}`)
  const isLost = () => signal?.aborted || state.gone || window.closed
  try {
    await ask()
  } catch (error) {
    if (isLost()) throw error
    log(`frame ${frame}: ${reasonOf(error)} — asked again`)
    await ask().catch((error) => {
      if (isLost()) throw error
      const message = `frame ${frame}: still not settled (${reasonOf(error)})`
      log(`${message} — export stopped rather than capturing an unresolved frame`)
      throw new Error(message)
    })
  }
}

async function captureStretch(target: ExportWindow, stretch: Stretch, options: CaptureWindowOptions) {
  const { pump } = target
  await pump.encode(options.argsFor(stretch))
  while (stretch.at < stretch.to) {
    throwIfAborted(options.signal)
    const frame = stretch.at++
    await settleFrame(target, frame, options)
    const moved = await pump.take(frame, options.timeoutMs)
    options.onFrame(moved)
  }
}

/** Draws with one window until the film has nothing left to draw; answers how many frames it missed. */
export async function captureWindow(target: ExportWindow, options: CaptureWindowOptions): Promise<number> {
  const { plan, log, timeoutMs } = options
  const encoders: Promise<unknown>[] = []
  const started = performance.now()
  for (let stretch = plan.next(); stretch; stretch = plan.next()) {
    await captureStretch(target, stretch, options)
    const encoder = withTimeout(target.pump.finish(), ENCODE_TIMEOUT_MS, 'ffmpeg')
    encoder.catch(() => {})
    encoders.push(encoder)
  }
  const ms = performance.now() - started
  const stale = await withTimeout(
    target.window.evaluate<[number, ExportSurfaceStats]>(
      '[globalThis.__exportStaleFrames ?? 0, __exporter.stats()]',
    ),
    timeoutMs,
    'statistics',
  ).catch(() => null)
  const [missed = 0, stats] = stale ?? []
  if (stats?.frames) {
    const each = (sum: number) => Math.round(sum / stats.frames)
    log(
      `${stats.frames} frames, each ${each(ms)}ms (commit ${each(stats.commitMs)}ms, settle ${each(stats.settleMs)}ms)`,
    )
  }
  await Promise.all(encoders)
  return missed
}
