import { getOrMake } from '@/common/basics'
import { type CreateCanvas, cleared, context2d, type DrawCanvas, releaseCanvas, resetContext } from './canvas'

/** Canvases for steps in between; each is used again under its name. */
export class ScratchPool {
  private readonly canvases = new Map<string, DrawCanvas>()

  constructor(private readonly create: CreateCanvas) {}

  /** The canvas of a name, empty and in the wanted size. */
  get(name: string, width: number, height: number): DrawCanvas {
    const canvas = getOrMake(this.canvases, name, () => this.create(width, height))
    if (canvas.width !== width) canvas.width = width
    if (canvas.height !== height) canvas.height = height
    cleared(canvas)
    return canvas
  }

  /** At least in the wanted size and empty there: for what changes its size all the time, which costs a new canvas. */
  room(name: string, width: number, height: number, settings?: CanvasRenderingContext2DSettings): DrawCanvas {
    const canvas = getOrMake(this.canvases, name, () => this.create(width, height))
    const context = context2d(canvas, settings)
    if (canvas.width < width) canvas.width = width
    if (canvas.height < height) canvas.height = height
    resetContext(context)
    context.clearRect(0, 0, width, height)
    return canvas
  }

  /** As it was left. */
  peek(name: string): DrawCanvas | undefined {
    return this.canvases.get(name)
  }

  clear() {
    for (const canvas of this.canvases.values()) releaseCanvas(canvas)
    this.canvases.clear()
  }
}
