import type { ExportSurfaceStats } from '@/common/export'
import { messageOf } from '@/host/ground'
import { isKilled } from '../encoding/pieces'
import { LONGEST_WORK_MS, ShownError, throwIfAborted, withTimeout } from '../messages/failures'
import type { FramePlan, Stretch } from './framePlan'
import type { ExportWindow } from './wysiwygWindow'

/** An encoder may have many pictures in hand, each of them large. */
export const ENCODE_TIMEOUT_MS = 180_000

interface CaptureWindowOptions {
  plan: FramePlan
  /** FFmpeg's arguments for the file of a stretch. */
  argsFor(stretch: Stretch): string[]
  onFrame(moved: boolean): void
  /** Hears how many frames are to be drawn again. */
  onLost(frames: number): void
  log(message: string): void
  signal: AbortSignal
}

/** What an expression of the page threw, without the page's own stack. */
const reasonOf = (error: unknown) =>
  messageOf(error)
    .split('\n', 1)[0]!
    .replace(/^(\w*Error: )+/, '')

/** The page puts the title of a clip that it can't draw before the reason; of a graphic also the layer. */
function undrawnInWords(frame: number, reason: string): string {
  const [, title, layer] = /^„(.+?)“: (Ebene „.+?“)?/.exec(reason) ?? []
  return title
    ? `„${title}“ lässt sich nicht zeichnen${layer ? ` (${layer})` : ''}: Prüfe, ob die Datei noch da und lesbar ist, oder nimm den Clip aus dem Film.`
    : `Bild ${frame + 1} des Films wird nicht fertig: Schließe andere Programme und versuche es noch einmal.`
}

/** Asks the page for a frame, a second time when it did not come: a film with a wrong picture would be worse. */
async function settleFrame(target: ExportWindow, frame: number, { log, signal }: CaptureWindowOptions) {
  const { window, within, state } = target
  const ask = () => within(`frame ${frame}`, window.evaluate(`__exporter.seekToFrame(${frame})`))
  const isLost = () => signal.aborted || state.gone
  try {
    await ask()
  } catch (error) {
    if (isLost()) throw error
    log(`frame ${frame}: ${reasonOf(error)} — asked again`)
    await ask().catch((error) => {
      if (isLost()) throw error
      const reason = reasonOf(error)
      log(`frame ${frame}: still not settled (${reason}) — export stopped rather than capturing it`)
      throw new ShownError(undrawnInWords(frame, reason), 'ENCODE_FAILED')
    })
  }
}

async function captureStretch(target: ExportWindow, stretch: Stretch, options: CaptureWindowOptions) {
  const { pump, within } = target
  await pump.encode(options.argsFor(stretch))
  for (; stretch.at < stretch.to; stretch.at++) {
    throwIfAborted(options.signal)
    await settleFrame(target, stretch.at, options)
    const moved = await within(`picture ${stretch.at}`, pump.take(stretch.at, LONGEST_WORK_MS))
    // The page rests meanwhile: a slow encoder is no page that hangs.
    await withTimeout(pump.room(), ENCODE_TIMEOUT_MS, 'ffmpeg')
    options.onFrame(moved)
  }
}

/** What a window's part of a film lacks. */
interface WindowFaults {
  /** Frames that had to be drawn again. */
  stale: number
  undrawnEffects: string[]
}

async function logTimes(
  target: ExportWindow,
  ms: number,
  log: CaptureWindowOptions['log'],
): Promise<WindowFaults> {
  const [stale, { frames, commitMs, settleMs, undrawnEffects }] = await target.within(
    'statistics',
    target.window.evaluate<[number, ExportSurfaceStats]>(
      '[globalThis.__exportStaleFrames ?? 0, __exporter.stats()]',
    ),
  )
  const each = (sum: number) => `${Math.round(sum / Math.max(1, frames))}ms`
  log(`${frames} frames, each ${each(ms)} (commit ${each(commitMs)}, settle ${each(settleMs)})`)
  return { stale, undrawnEffects }
}

/** Draws with one window until the film has nothing left to draw. */
export async function captureWindow(
  target: ExportWindow,
  options: CaptureWindowOptions,
): Promise<WindowFaults> {
  const { plan, log } = options
  const encoders: Promise<unknown>[] = []
  let killed: unknown
  const lose = (stretch: Stretch, error: unknown) => {
    if (!isKilled(error)) throw error
    killed = error
    options.onLost(stretch.at - stretch.from)
    plan.drawAgain(stretch)
  }
  const finish = (stretch: Stretch) => {
    const finished = withTimeout(target.pump.finish(), ENCODE_TIMEOUT_MS, 'ffmpeg')
    const encoder = finished.catch((error) => lose(stretch, error))
    encoder.catch(() => {})
    encoders.push(encoder)
  }
  const started = performance.now()
  for (let stretch = plan.next(); stretch; stretch = killed ? null : plan.next()) {
    try {
      await captureStretch(target, stretch, options)
    } catch (error) {
      if (!target.state.gone) {
        lose(stretch, error)
        break
      }
      // What a lost page has drawn is good; the rest is for others.
      if (plan.giveBack(stretch)) finish(stretch)
      await Promise.all(encoders)
      throw error
    }
    finish(stretch)
  }
  const faults = await logTimes(target, performance.now() - started, log).catch(() => ({
    stale: 0,
    undrawnEffects: [],
  }))
  await Promise.all(encoders)
  if (killed) throw killed
  return faults
}
