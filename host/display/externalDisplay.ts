import type { HandlerResult } from '@/common/results'
import { createSerialQueue, failed } from '@/host/ground'
import type { Shell, ShellWindow } from '@/platform/shell'
import { listDisplays } from './displays'

/** Plays the open project from what the main window tells it; it has no bridge to the host. */
const PAGE = '/#/second-screen'

interface Surroundings {
  readonly shell: Pick<Shell, 'openWindow'> | null
  readonly mainWindow: Pick<ShellWindow, 'evaluate'> | null
}

/** The clean picture on a second screen. */
export class ExternalDisplay {
  #window: ShellWindow | null = null
  #displayId: number | null = null
  /** A window takes a moment to open: a second one must not come up beside it. */
  readonly #steps = createSerialQueue()
  readonly #app: Surroundings

  constructor(app: Surroundings) {
    this.#app = app
  }

  isActive = (): boolean => this.#window !== null && !this.#window.closed

  /** On the first display beside the one that people edit on, unless another is named. */
  open = (displayId?: number | null) => this.#steps.enqueue(() => this.#open(displayId))
  close = () => this.#steps.enqueue(() => this.#close())
  /** From one display beside the own to the next; behind the last one the picture is gone. */
  next = () => this.#steps.enqueue(() => this.#next())

  async #next(): Promise<HandlerResult> {
    const { mainWindow } = this.#app
    if (!this.isActive() || !mainWindow) return this.#open()
    const others = (await listDisplays(mainWindow)).filter(({ isOwn }) => !isOwn)
    const display = others[others.findIndex(({ id }) => id === this.#displayId) + 1]
    if (display) return this.#open(display.id)
    await this.#close()
    return { success: true }
  }

  async #open(displayId?: number | null): Promise<HandlerResult> {
    if (this.isActive()) await this.#close()
    const { shell, mainWindow } = this.#app
    if (!shell || !mainWindow) return failed('Es ist kein Fenster offen.')
    const displays = await listDisplays(mainWindow)
    const display = displays.find(({ id, isOwn }) => (displayId == null ? !isOwn : id === displayId))
    if (!display)
      return failed(
        displayId == null
          ? 'Es ist kein zweiter Bildschirm angeschlossen.'
          : `Display ${displayId} not found`,
      )
    const { x: left, y: top, width, height } = display
    const window = await shell.openWindow({ path: PAGE, left, top, width, height, fullScreen: true })
    this.#window = window
    this.#displayId = display.id
    window.on('closed', () => {
      if (this.#window === window) this.#window = null
    })
    console.log(`[ExternalDisplay] Opened on display ${display.id} (${width}x${height})`)
    return { success: true }
  }

  async #close() {
    const window = this.#window
    this.#window = null
    if (window && !window.closed) await window.close()
    console.log('[ExternalDisplay] Closed')
  }
}
