import { type ExportSurfaceMeta, FRAME_MARK_ROWS } from '@/common/export'
import { messageOf } from '@/host/ground'
import { resolveFfmpegPath } from '@/host/media'
import type { RenderWindow, Shell } from '@/platform/shell'
import { withCode, withTimeout } from '../messages/failures'
import { type FramePump, startFramePump } from '../pictures/framePump'
import { startScreenshotPump } from '../pictures/screenshotPump'
import { EXPORT_PAGE, takeExportPage } from './readyPage'

export interface MountOptions {
  /** As JSON; it may still be in the making while the browser starts. */
  payload: string | Promise<string>
  width: number
  height: number
  transparent?: boolean
  /** Bound of each step, in milliseconds. */
  timeoutMs: number
  /** It first tells what the film is made of, and draws nothing until then. */
  isAskedFirst?: boolean
  signal?: AbortSignal
  log(message: string): void
}

export interface ExportWindow {
  window: RenderWindow
  /** Fails when work that depends on the page takes too long, or will never end. */
  within<T>(what: string, work: Promise<T>): Promise<T>
  /** Fails when the page dies. */
  lost: Promise<never>
  timeoutMs: number
  meta: ExportSurfaceMeta
  pump: FramePump
  /** How the pump hands pictures to FFmpeg. */
  frameFormat: 'bgra' | 'png'
  state: { gone: string | null }
  release(): Promise<void>
}

/** Sets the payload, or why there is none, before any script of the page runs. */
const preload = (payload: string) => `try {
  globalThis.__EXPORT_TIMELINE__ = JSON.parse(${JSON.stringify(payload)})
} catch (error) {
  globalThis.__DUZ_EXPORT_PRELOAD_ERROR__ = error.message
}`

/** For a page that was opened before its film was known. */
const showing = (payload: string) => `showExportFilm(JSON.parse(${JSON.stringify(payload)}))`

/** Resolves as soon as the page offers its exporter. */
const EXPORTER_THERE = `new Promise((resolve) => {
  if (globalThis.__exporter) resolve()
  else addEventListener('exporter-ready', () => resolve(), { once: true })
})`

/** Opens the export page at the size of the film and waits until it can draw. */
export async function mountExportWindow(shell: Shell, options: MountOptions): Promise<ExportWindow> {
  const { payload, width, height, transparent, timeoutMs, isAskedFirst = false, signal, log } = options
  const state: ExportWindow['state'] = { gone: null }
  let window: RenderWindow | undefined
  let pump: FramePump | undefined
  let isReleased = false
  const release = async () => {
    isReleased = true
    await Promise.all([pump?.stop(), window?.close()])
  }
  try {
    const waiting = transparent ? null : await takeExportPage({ width, height })?.catch(() => null)
    window =
      waiting ??
      (await shell.openRenderWindow({
        path: EXPORT_PAGE,
        pageScript: Promise.resolve(payload).then(preload),
        width,
        height: height + FRAME_MARK_ROWS,
        transparent,
        signal,
      }))
    if (waiting) {
      signal?.throwIfAborted()
      signal?.addEventListener('abort', release)
    }
    const page = window
    const lost = new Promise<never>((_, reject) => {
      const lose = (how: string) => {
        if (isReleased || state.gone) return
        state.gone = how
        log(how)
        reject(new Error(how))
      }
      page.on('crashed', ({ reason, exitCode }) =>
        lose(`renderer process gone: reason=${reason} exitCode=${exitCode}`),
      )
      page.on('closed', () => lose('browser gone'))
    })
    lost.catch(() => {})
    page.on('unresponsive', () => log('page became unresponsive'))
    page.on('console', ({ text }) => log(`page: ${text}`))

    const within = <T>(what: string, work: Promise<T>) =>
      withTimeout(Promise.race([work, lost]), timeoutMs, what)
    const evaluate = <T>(what: string, expression: string) => within(what, page.evaluate<T>(expression))
    const failure = await evaluate<string | undefined>(
      'preload error probe',
      '__DUZ_EXPORT_PRELOAD_ERROR__',
    ).catch(() => undefined)
    if (failure) throw new Error(`export preload failed: ${failure}`)
    await evaluate('window.__exporter', EXPORTER_THERE)
    if (waiting) await evaluate('showExportFilm', showing(await payload))
    await evaluate('exporter.ready()', `__exporter.ready(${!isAskedFirst})`)
    const meta = await evaluate<ExportSurfaceMeta>('exporter.meta()', '__exporter.meta()')
    const { framebuffer } = page
    const program = resolveFfmpegPath()
    pump = framebuffer
      ? await startFramePump({ picture: { ...framebuffer, width, height }, program })
      : startScreenshotPump(page, { width, height, program })
    return {
      window,
      within,
      lost,
      timeoutMs,
      meta,
      pump,
      frameFormat: framebuffer ? 'bgra' : 'png',
      state,
      release,
    }
  } catch (error) {
    await release()
    throw withCode(state.gone ? `${state.gone} (${messageOf(error)})` : error, 'MOUNT_FAILED')
  }
}
