import { createStore, type ReadableStore } from '@/common/store'

const ZOOM_START = 50
/** Half a day fits into a window. */
export const ZOOM_MIN = 0.02
export const ZOOM_MAX = 200

/** Pixels per second of the timeline. */
export class TimelineZoom implements ReadableStore<number> {
  private readonly store
  private readonly clamp: (value: number) => number
  /** The stretch that was asked for last; every request is a new record. */
  readonly aim = createStore<{ start: number } | null>(null)

  /** A time that must not stay out of sight; every request is a new record. */
  readonly sought = createStore<{ time: number } | null>(null)

  constructor(initial = ZOOM_START, minimum = ZOOM_MIN, maximum = ZOOM_MAX) {
    this.clamp = (value) => Math.min(maximum, Math.max(minimum, value))
    this.store = createStore(this.clamp(initial))
  }

  get pxPerSec() {
    return this.store.get()
  }

  get = () => this.store.get()
  subscribe = (listener: () => void) => this.store.subscribe(listener)

  setPxPerSec = (value: number) => {
    if (!Number.isNaN(value)) this.store.set(this.clamp(value))
  }
  zoomIn = (factor = 1.2) => this.setPxPerSec(this.pxPerSec * factor)
  zoomOut = (factor = 1.2) => this.setPxPerSec(this.pxPerSec / factor)
  secondsToPixels = (seconds: number) => seconds * this.pxPerSec
  pixelsToSeconds = (pixels: number) => pixels / this.pxPerSec
  /** Scrolls to a time unless it can be seen already. */
  bringIntoView = (time: number) => this.sought.set({ time })
  /** Shows a stretch, which fills nine tenths of the width. */
  zoomToFit = (duration: number, width: number, start = 0) => {
    this.setPxPerSec((width * 0.9) / duration)
    this.aim.set({ start })
  }
}
