import { askForPaint, drawElement, drawsElements, placeCanvases, releaseCanvases } from '@/ui/render/effects'

/** Windows that nobody sees are not painted. */
const LONGEST_WAIT_MS = 3000

/** Holds the preview's elements in a canvas, which draws them ten times faster than the window is photographed. */
export class ElementStage {
  private readonly canvas = document.createElement('canvas')
  private readonly context = this.canvas.getContext('2d', { willReadFrequently: true })!

  private constructor(
    private readonly frame: HTMLElement,
    private readonly viewport: HTMLElement,
  ) {
    const { canvas } = this
    const { offsetWidth: width, offsetHeight: height } = viewport
    canvas.width = Math.round(width * devicePixelRatio)
    canvas.height = Math.round(height * devicePixelRatio)
    canvas.className = 'absolute inset-0 size-full'
    canvas.setAttribute('layoutsubtree', '')
    viewport.insertBefore(canvas, frame)
    // Moved so, its videos stay loaded.
    canvas.moveBefore(frame, null)
    // There it has no box to fill.
    Object.assign(frame.style, { width: `${width}px`, height: `${height}px` })
  }

  /** Null where the page can't draw its own elements. Canvases that hold some themselves make the browser crash there. */
  static open(): ElementStage | null {
    const frame = document.querySelector('[data-preview-container]')?.parentElement
    if (!frame?.parentElement || !drawsElements() || frame.querySelector('canvas[layoutsubtree]')) return null
    return new ElementStage(frame, frame.parentElement)
  }

  /** What the elements show now. */
  async take(): Promise<ImageBitmap> {
    const { canvas, frame } = this
    await this.paint()
    const [around, inner] = [canvas, frame.firstElementChild!].map((element) =>
      element.getBoundingClientRect(),
    )
    const [left, top, right, bottom] = [
      inner!.left - around!.left,
      inner!.top - around!.top,
      inner!.right - around!.left,
      inner!.bottom - around!.top,
    ].map((side) => Math.round(side * devicePixelRatio)) as [number, number, number, number]
    return createImageBitmap(canvas, left, top, right - left, bottom - top)
  }

  close() {
    const { canvas, frame, viewport } = this
    releaseCanvases(frame)
    viewport.moveBefore(frame, canvas)
    Object.assign(frame.style, { width: '', height: '' })
    canvas.remove()
  }

  private paint(): Promise<void> {
    const { canvas, context, frame } = this
    placeCanvases(frame)
    return new Promise((resolve, reject) => {
      const draw = () => {
        clearTimeout(timer)
        context.clearRect(0, 0, canvas.width, canvas.height)
        drawElement(context, frame)
        resolve()
      }
      const timer = setTimeout(() => {
        canvas.removeEventListener('paint', draw)
        reject(new Error('The page is not painted'))
      }, LONGEST_WAIT_MS)
      canvas.addEventListener('paint', draw, { once: true })
      askForPaint(canvas)
    })
  }
}
