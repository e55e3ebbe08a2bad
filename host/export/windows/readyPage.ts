import { FRAME_MARK_ROWS } from '@/common/export'
import type { RenderWindow, Shell } from '@/platform/shell'

/** The export page without a film, opened while people still choose what they want of it. */
interface ReadyPage {
  size: string
  opened: Promise<RenderWindow>
  isGone: boolean
  timer: NodeJS.Timeout
}

interface Size {
  width: number
  height: number
}

export const EXPORT_PAGE = '/#/export-render'
const KEPT_READY = 120_000
const nameOf = ({ width, height }: Size) => `${width}x${height}`

let ready: ReadyPage | null = null

function close() {
  if (!ready) return
  clearTimeout(ready.timer)
  ready.opened.then((window) => window.close()).catch(() => {})
  ready = null
}

/** Opens the page for films of a size; it goes when no film wants it in time, or when none is wanted. */
export function readyExportPage(shell: Shell, size: Size | null) {
  if (ready && !ready.isGone && size && ready.size === nameOf(size)) return
  close()
  if (!size) return
  const { width, height } = size
  const opened = shell.openRenderWindow({ path: EXPORT_PAGE, width, height: height + FRAME_MARK_ROWS })
  const page: ReadyPage = {
    size: nameOf(size),
    opened,
    isGone: false,
    timer: setTimeout(() => ready === page && close(), KEPT_READY).unref(),
  }
  const lose = () => {
    page.isGone = true
  }
  opened.then((window) => {
    window.on('crashed', lose)
    window.on('closed', lose)
  }, lose)
  ready = page
}

/** Hands the page over to the first film of its size. */
export function takeExportPage(size: Size): Promise<RenderWindow> | null {
  if (!ready || ready.isGone || ready.size !== nameOf(size)) return null
  const { opened, timer } = ready
  clearTimeout(timer)
  ready = null
  return opened
}
