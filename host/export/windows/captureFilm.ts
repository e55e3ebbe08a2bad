import { messageOf } from '@/host/ground'
import type { Shell } from '@/platform/shell'
import { isKilled, MOST_KILLED } from '../encoding/pieces'
import { buildFfmpegArgs, type ShardEncode } from '../encoding/wysiwygEncode'
import { throwIfAborted, withCode } from '../messages/failures'
import { captureWindow } from './captureWindow'
import { createFramePlan, type FrameRange, type Stretch } from './framePlan'
import { type ExportWindow, type MountOptions, mountExportWindow } from './wysiwygWindow'

/** Pages that die are replaced; a film that kills one after the other is not worth going on with. */
const MOST_CRASHES = 2

interface FilmOptions extends Omit<MountOptions, 'signal'> {
  shell: Shell
  /** Windows to draw in. */
  windows: number
  totalFrames: number
  /** A window that opens already. */
  first: Promise<ExportWindow>
  /** Frames that need no window. */
  drawnByOthers: readonly FrameRange[]
  encode: Pick<ShardEncode, 'fps' | 'codec' | 'encoderArgs' | 'pageLight'>
  /** Where the frames from this one on are written. */
  fileOf(stretch: Stretch): string
  onMounted(): void
  /** Runs in one of the windows while it draws, and in another one when that dies. */
  besides(window: ExportWindow): Promise<unknown>
  /** Fewer than none are to be drawn again. */
  onFrames(count: number): void
  signal: AbortSignal
}

interface CapturedFilm {
  /** In the order of the film. */
  stretches: readonly Stretch[]
  windows: number
  /** Frames that differ from the one before. */
  moving: number
  stale: number
  undrawnEffects: string[]
}

/** Draws all frames of a film, in several windows at once, into one file for each stretch. */
export async function captureFilm(options: FilmOptions): Promise<CapturedFilm> {
  const { shell, totalFrames, drawnByOthers, encode, fileOf, onMounted, besides, onFrames, log, ...mount } =
    options
  const wanted = options.windows
  const plan = createFramePlan(totalFrames, wanted, drawnByOthers)
  const toDraw = plan.stretches.reduce((sum, { from, to }) => sum + to - from, 0)
  // Ends the windows that nobody needs any more, also those that are still opening.
  const end = new AbortController()
  const signal = AbortSignal.any([options.signal, end.signal])
  const open = new Set<ExportWindow>()
  const closing: Promise<unknown>[] = []
  const close = (window: ExportWindow) => {
    if (open.delete(window)) closing.push(window.release())
  }
  const closeAll = () => {
    for (const window of open) close(window)
  }
  signal.addEventListener('abort', closeAll)

  let beside: Promise<unknown> | undefined
  const film = { windows: 0, moving: 1, stale: 0 }
  const undrawn = new Set<string>()
  let captured = 0
  let crashes = 0
  let killed = 0
  const failures: unknown[] = []

  let first: Promise<ExportWindow> | null = options.first
  const openWindow = async (number: number): Promise<ExportWindow | null> => {
    try {
      const ready = first
      first = null
      const window = await (ready ??
        mountExportWindow(shell, {
          ...mount,
          signal,
          log: (message) => log(`window ${number}: ${message}`),
        }))
      open.add(window)
      if (signal.aborted) close(window)
      return signal.aborted ? null : window
    } catch (error) {
      if (signal.aborted) return null
      failures.push(error)
      log(`window ${number} of ${wanted} could not show the footage (${messageOf(error)})`)
      return null
    }
  }

  const draw = async (number: number): Promise<void> => {
    const bornAfter = crashes
    const window = await openWindow(number)
    if (!window) return
    if (film.windows++ === 0) onMounted()
    const hasMore = beside === undefined
    if (hasMore) {
      beside = besides(window)
      beside.catch(() => {})
    }
    try {
      const { stale, undrawnEffects } = await captureWindow(window, {
        plan,
        signal,
        log: (message) => log(`window ${number}: ${message}`),
        argsFor: (stretch) =>
          buildFfmpegArgs({ ...mount, ...encode, dst: fileOf(stretch), frameFormat: window.frameFormat }),
        onFrame(moved) {
          if (moved) film.moving++
          captured++
          onFrames(1)
        },
        onLost(frames) {
          captured -= frames
          onFrames(-frames)
        },
      })
      film.stale += stale
      for (const effectId of undrawnEffects) undrawn.add(effectId)
    } catch (error) {
      const { gone } = window.state
      if (!gone && isKilled(error) && !signal.aborted) {
        log(`window ${number}: an encoder was killed (${messageOf(error)})`)
        if (++killed > MOST_KILLED) throw error
        // With one encoder fewer the memory may do for the others.
        if (hasMore) await beside
        return close(window)
      }
      if (!gone || signal.aborted) throw error
      const message = `${gone} — capture lost the page (${messageOf(error)})`
      // Windows share a browser, and go together when it dies: that is one crash.
      if (bornAfter === crashes) crashes++
      if (crashes > MOST_CRASHES) throw withCode(message, 'ENCODE_FAILED')
      log(`window ${number}: ${message} — going on in a new one`)
      film.windows--
      if (hasMore) await beside?.catch(() => (beside = undefined))
      close(window)
      return draw(number)
    }
    if (hasMore) await beside
    close(window)
  }

  const drawing = Array.from({ length: wanted }, (_, i) => draw(i + 1))
  try {
    const isDrawn = () => captured === toDraw && beside !== undefined
    // A window that hangs while opening must not hold up a film that the others have finished.
    await Promise.all(
      drawing.map((window) =>
        window.then(() => {
          if (isDrawn() && open.size === 0) end.abort()
        }),
      ),
    )
    for (let again = 0; again < killed && !isDrawn(); again++) await draw(1)
    throwIfAborted(options.signal)
    if (!isDrawn()) throw failures[0] ?? new Error(`only ${captured} of ${toDraw} frames were drawn`)
    return { ...film, undrawnEffects: [...undrawn], stretches: plan.stretches }
  } finally {
    end.abort()
    await Promise.allSettled(drawing)
    await Promise.allSettled(closing)
  }
}
