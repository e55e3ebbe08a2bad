import type { SmallPicture } from './scrubMessages'
import { drawSmall, type ScrubSource } from './scrubSource'

/** Milliseconds; later the picture of a clip says nothing about the next one. */
const STILL_NEAR = 200
/** Those that no clip lies under now. */
const MOST_FREE = 8

/**
 * The small picture of one track while its playhead is dragged. It goes from clip to clip, so that it keeps the
 * last picture until the next one comes, however many cuts lie between them.
 */
export class ScrubSurface {
  readonly canvas = document.createElement('canvas')
  leftAt = 0
  /** For the clip that it lies in: it shows a picture, perhaps after it showed none. */
  onShown: ((isFirst: boolean) => void) | null = null
  private source: ScrubSource | null = null
  private asked = 0
  private shown = 0

  constructor() {
    this.canvas.dataset.scrubPicture = ''
    this.canvas.style.visibility = 'hidden'
  }

  get isVisible() {
    return !this.canvas.style.visibility
  }

  want(source: ScrubSource, time: number): void {
    if (this.source !== source) this.source?.forget(this)
    this.source = source
    const turn = ++this.asked
    source.want(this, { time, show: (picture) => this.show(picture, turn, time) })
  }

  /** No picture that was wanted until now may come any more. */
  hide(): void {
    this.shown = ++this.asked
    if (!this.isVisible) return
    this.canvas.style.visibility = 'hidden'
    this.canvas.dispatchEvent(new Event('load'))
  }

  forget(): void {
    this.source?.forget(this)
    this.source = null
  }

  private show(picture: SmallPicture, turn: number, time: number) {
    if (turn < this.shown) return
    this.shown = turn
    this.canvas.dataset.scrubPicture = String(time)
    drawSmall(this.canvas, picture)
    const isFirst = !this.isVisible
    this.canvas.style.visibility = ''
    this.onShown?.(isFirst)
    this.canvas.dispatchEvent(new Event('load'))
  }
}

/** Surfaces that wait for the next clip of their track. */
export class ScrubSurfaces {
  private readonly free = new Map<string, ScrubSurface>()

  /** With the picture of the clip before, if the playhead comes from there. */
  take(track: string, isDragged: boolean): ScrubSurface {
    const surface = this.free.get(track) ?? new ScrubSurface()
    this.free.delete(track)
    if (surface.isVisible && !(isDragged && performance.now() - surface.leftAt < STILL_NEAR)) surface.hide()
    return surface
  }

  leave(track: string, surface: ScrubSurface): void {
    surface.leftAt = performance.now()
    surface.canvas.remove()
    surface.onShown = null
    if (this.free.get(track) !== surface) this.free.get(track)?.forget()
    this.free.delete(track)
    this.free.set(track, surface)
    for (const [oldest, { forget }] of this.free) {
      if (this.free.size <= MOST_FREE) break
      forget.call(this.free.get(oldest))
      this.free.delete(oldest)
    }
  }
}
