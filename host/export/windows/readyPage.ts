import { FRAME_MARK_ROWS, type FrameRecipe } from '@/common/export'
import type { Size } from '@/common/geometry'
import type { ExportTimelinePayload } from '@/common/project'
import type { Shell } from '@/platform/shell'
import { photographExpected } from '../compose/photograph'
import type { StillLayer } from '../compose/still'
import { createFileStamps } from '../fileStamps'
import { withTimeout } from '../messages/failures'
import { openSurface, type PageSurface } from './pageSurface'

/** A film that people probably want, as far as it is known. */
interface ExpectedFilm extends Size {
  timeline?: ExportTimelinePayload
  /** The page will be asked what its frames are made of. */
  isAskedFirst?: boolean
}

interface ShownFilm {
  /** The film as JSON, and the state of the files in it. */
  name: string
  photographs: ReadonlyMap<string, StillLayer>
}

const nameOfFilm = async (film: string) => `${film} ${await createFileStamps()(film)}`

/** The export page, opened while people still choose what they want of it. */
interface ReadyPage {
  size: string
  surface: Promise<PageSurface>
  /** Null when it shows none, or not surely all of it. */
  shown: Promise<ShownFilm | null>
  isGone: boolean
  timer: NodeJS.Timeout
}

export const EXPORT_PAGE = '/#/export-render'
const KEPT_READY = 120_000
const PHOTOGRAPH_MS = 10_000
/** So many frames keep the encoders busy until the page has told of the next ones. */
const EXPECTED_FRAMES = 900
const nameOf = ({ width, height }: Size) => `${width}x${height}`

/** Resolves as soon as the page offers its exporter. */
export const EXPORTER_THERE = `new Promise((resolve) => {
  if (globalThis.__exporter) resolve()
  else addEventListener('exporter-ready', () => resolve(), { once: true })
})`

/** For a page that was opened before its film was known. */
export const showing = (film: string) => `showExportFilm(JSON.parse(${JSON.stringify(film)}))`

let ready: ReadyPage | null = null

function close() {
  if (!ready) return
  clearTimeout(ready.timer)
  ready.surface.then((surface) => surface.release()).catch(() => {})
  ready = null
}

/** Opens the page for films of a size; it goes when no film wants it in time, or when none is wanted. */
export function readyExportPage(shell: Shell, film: ExpectedFilm | null) {
  if (!film) return close()
  if (!ready || ready.isGone || ready.size !== nameOf(film)) {
    close()
    ready = openPage(shell, film)
  }
  const { timeline, isAskedFirst = false } = film
  if (timeline && !timeline.transparent) showFilm(ready, JSON.stringify(timeline), isAskedFirst)
}

function openPage(shell: Shell, { width, height }: Size): ReadyPage {
  const opened = shell.openRenderWindow({ path: EXPORT_PAGE, width, height: height + FRAME_MARK_ROWS })
  const surface = opened.then((page) => openSurface(page, { width, height, log: () => {} }))
  const page: ReadyPage = {
    size: nameOf({ width, height }),
    surface,
    shown: Promise.resolve(null),
    isGone: false,
    timer: setTimeout(() => ready === page && close(), KEPT_READY).unref(),
  }
  const lose = () => {
    page.isGone = true
  }
  surface.then(({ lost }) => lost).catch(lose)
  return page
}

/** Lets the page load what a film needs, and tell what its first frames are made of. */
function showFilm(ready: ReadyPage, film: string, isAskedFirst: boolean) {
  const before = ready.shown
  const show = async (): Promise<ShownFilm> => {
    const [last, name] = await Promise.all([before, nameOfFilm(film)])
    if (last?.name === name) return last
    const { page, pump } = await ready.surface
    await page.evaluate(EXPORTER_THERE)
    await page.evaluate(showing(film))
    await page.evaluate('__exporter.ready(false)')
    const { look } = pump
    if (!isAskedFirst || !look) return { name, photographs: new Map() }
    const recipes = await page.evaluate<(FrameRecipe | null)[]>(`__exporter.expect(${EXPECTED_FRAMES})`)
    const camera = {
      ask: (question: string) => page.evaluate(question),
      look: (mark: number) => withTimeout(look(mark, PHOTOGRAPH_MS), PHOTOGRAPH_MS, 'photograph'),
    }
    return { name, photographs: await photographExpected(camera, recipes) }
  }
  ready.shown = show().catch(() => null)
}

/** Hands the page over to the first film of its size. */
export function takeExportPage(size: Size) {
  if (!ready || ready.isGone || ready.size !== nameOf(size)) return null
  const { surface, shown, timer } = ready
  clearTimeout(timer)
  ready = null
  return {
    surface,
    /** Null when the page doesn't show just this film. */
    async photographsOf(film: string) {
      const [found, name] = await Promise.all([shown, nameOfFilm(film)])
      return found?.name === name ? found.photographs : null
    },
  }
}
