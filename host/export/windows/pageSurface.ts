import { resolveFfmpegPath } from '@/host/media'
import type { RenderWindow } from '@/platform/shell'
import { type FramePump, startFramePump } from '../pictures/framePump'
import { startScreenshotPump } from '../pictures/screenshotPump'

export interface PageSurface {
  page: RenderWindow
  pump: FramePump
  /** How the pump hands pictures to FFmpeg. */
  frameFormat: 'bgra' | 'png'
  /** Fails when the page dies. */
  lost: Promise<never>
  state: { gone: string | null }
  /** Where news of the page go from now on. */
  logTo(log: (message: string) => void): void
  release(): Promise<void>
}

export async function openSurface(
  page: RenderWindow,
  { width, height, ...options }: { width: number; height: number; log(message: string): void },
): Promise<PageSurface> {
  let { log } = options
  let isReleased = false
  const state: PageSurface['state'] = { gone: null }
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

  const { framebuffer } = page
  const program = resolveFfmpegPath()
  const pump = framebuffer
    ? await startFramePump({ picture: { ...framebuffer, width, height }, program })
    : startScreenshotPump(page, { width, height, program })
  return {
    page,
    pump,
    frameFormat: framebuffer ? 'bgra' : 'png',
    lost,
    state,
    logTo(next) {
      log = next
    },
    async release() {
      isReleased = true
      await Promise.all([pump.stop(), page.close()])
    },
  }
}
