import { type ExportSurfaceMeta, FRAME_MARK_ROWS } from '@/common/export'
import { messageOf } from '@/host/ground'
import type { RenderWindow, Shell } from '@/platform/shell'
import type { StillLayer } from '../compose/still'
import { whileWorking, withCode } from '../messages/failures'
import { openSurface, type PageSurface } from './pageSurface'
import { EXPORT_PAGE, EXPORTER_THERE, showing, takeExportPage } from './readyPage'

export interface MountOptions {
  /** As JSON; it may still be in the making while the browser starts. */
  payload: string | Promise<string>
  width: number
  height: number
  transparent?: boolean
  /** Bound of each step, in milliseconds, for a page that has stopped working; 30 s when absent. */
  timeoutMs?: number
  /** It first tells what the film is made of, and draws nothing until then. */
  isAskedFirst?: boolean
  signal?: AbortSignal
  log(message: string): void
}

export interface ExportWindow extends Pick<PageSurface, 'lost' | 'pump' | 'frameFormat' | 'state'> {
  window: RenderWindow
  /** Fails when the page takes too long without working, or will never end. */
  within<T>(what: string, work: Promise<T>): Promise<T>
  meta: ExportSurfaceMeta
  /** What was photographed before the film was asked for, by its name in the recipes. */
  photographs?: ReadonlyMap<string, StillLayer> | null
  release(): Promise<void>
}

const STEP_TIMEOUT_MS = 30_000

/** Sets the payload, or why there is none, before any script of the page runs. */
const preload = (payload: string) => `try {
  globalThis.__EXPORT_TIMELINE__ = JSON.parse(${JSON.stringify(payload)})
} catch (error) {
  globalThis.__DUZ_EXPORT_PRELOAD_ERROR__ = error.message
}`

/** Opens the export page at the size of the film and waits until it can draw. On a busy computer the first try may fail. */
export const mountExportWindow = (shell: Shell, options: MountOptions): Promise<ExportWindow> =>
  mountOnce(shell, options).catch((error) => {
    if (options.signal?.aborted) throw error
    options.log(`the window is opened once more (${messageOf(error)})`)
    return mountOnce(shell, options)
  })

async function mountOnce(shell: Shell, options: MountOptions): Promise<ExportWindow> {
  const { payload, width, height, transparent, isAskedFirst = false, signal, log } = options
  const timeoutMs = options.timeoutMs || STEP_TIMEOUT_MS
  let surface: PageSurface | undefined
  try {
    const ready = transparent ? null : takeExportPage({ width, height })
    const waiting = await ready?.surface.catch(() => null)
    if (waiting) {
      surface = waiting
      signal?.throwIfAborted()
      signal?.addEventListener('abort', waiting.release)
      waiting.logTo(log)
    } else {
      const page = await shell.openRenderWindow({
        path: EXPORT_PAGE,
        pageScript: Promise.resolve(payload).then(preload),
        width,
        height: height + FRAME_MARK_ROWS,
        transparent,
        signal,
      })
      surface = await openSurface(page, { width, height, log })
    }
    const { page, lost, pump, frameFormat, state, release } = surface

    const within = <T>(what: string, work: Promise<T>) =>
      whileWorking(Promise.race([work, lost]), timeoutMs, what, page.workedSeconds)
    const evaluate = <T>(what: string, expression: string) => within(what, page.evaluate<T>(expression))
    const failure = await evaluate<string | undefined>(
      'preload error probe',
      '__DUZ_EXPORT_PRELOAD_ERROR__',
    ).catch(() => undefined)
    if (failure) throw new Error(`export preload failed: ${failure}`)
    await evaluate('window.__exporter', EXPORTER_THERE)
    let photographs: ExportWindow['photographs']
    if (waiting) {
      const film = await payload
      photographs = await within('the expected film', ready!.photographsOf(film))
      if (photographs) log('the page has shown this film before it was asked for')
      else await evaluate('showExportFilm', showing(film))
    }
    await evaluate('exporter.ready()', `__exporter.ready(${!isAskedFirst})`)
    const meta = await evaluate<ExportSurfaceMeta>('exporter.meta()', '__exporter.meta()')
    return { window: page, within, lost, meta, pump, frameFormat, state, photographs, release }
  } catch (error) {
    await surface?.release()
    const gone = surface?.state.gone
    throw withCode(gone ? `${gone} (${messageOf(error)})` : error, 'MOUNT_FAILED')
  }
}
