export type DrawCanvas = HTMLCanvasElement | OffscreenCanvas
export type DrawContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

export type CreateCanvas = (width: number, height: number) => DrawCanvas

class ContextUnavailableError extends Error {
  override readonly name = 'ContextUnavailableError'

  constructor({ width, height }: DrawCanvas) {
    super(`graphics: 2D canvas context unavailable (${width}x${height})`)
  }
}

export const createCanvas: CreateCanvas = (width, height) => new OffscreenCanvas(width, height)

// Layers are read back for effects, mattes and many blend modes; a canvas on the graphics card makes that slow.
const SETTINGS: CanvasRenderingContext2DSettings = { willReadFrequently: true }

/** Further settings count only for who asks first. */
export function context2d(canvas: DrawCanvas, settings?: CanvasRenderingContext2DSettings): DrawContext {
  const context = canvas.getContext('2d', { ...SETTINGS, ...settings }) as DrawContext | null
  if (!context) throw new ContextUnavailableError(canvas)
  return context
}

export function resetContext(context: DrawContext): void {
  context.setTransform(1, 0, 0, 1, 0, 0)
  context.globalAlpha = 1
  context.globalCompositeOperation = 'source-over'
  context.filter = 'none'
}

/** The whole canvas transparent, its context as new. */
export function cleared(canvas: DrawCanvas): DrawContext {
  const context = context2d(canvas)
  resetContext(context)
  context.clearRect(0, 0, canvas.width, canvas.height)
  return context
}

/** Frees the memory at once instead of at the next collection. */
export function releaseCanvas(canvas: DrawCanvas): void {
  canvas.width = 0
  canvas.height = 0
}
