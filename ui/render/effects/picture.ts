import { getOrMake } from '@/common/basics'
import { fitInto } from '@/common/geometry'
import type { Pixels } from './types'

/** A picture whose pixels the page may read. */
export type ClipPicture =
  HTMLVideoElement | HTMLImageElement | HTMLCanvasElement | OffscreenCanvas | ImageBitmap | VideoFrame

export function sizeOf(source: ClipPicture): { width: number; height: number } {
  if (source instanceof HTMLVideoElement) return { width: source.videoWidth, height: source.videoHeight }
  if (source instanceof HTMLImageElement) return { width: source.naturalWidth, height: source.naturalHeight }
  if (source instanceof VideoFrame) return { width: source.displayWidth, height: source.displayHeight }
  return source
}

const kept = new Map<string, OffscreenCanvasRenderingContext2D>()

/** An empty canvas that is taken again for every frame: a new one each time costs more than drawing on it. */
export function surface(name: string, width: number, height: number): OffscreenCanvasRenderingContext2D {
  const context = getOrMake(
    kept,
    name,
    () => new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!,
  )
  const { canvas } = context
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  context.clearRect(0, 0, width, height)
  return context
}

/** One of two, so that an effect never draws over the picture that it reads. */
export const resultSurface = (source: ClipPicture, width: number, height: number) =>
  surface(kept.get('result')?.canvas === source ? 'other result' : 'result', width, height)

/** As a plain record: in a loop over pixels, each look into an `ImageData` is a slow call into the browser. */
export const plainPixels = ({ width, height, data }: ImageData): Pixels => ({
  width,
  height,
  data: data as Pixels['data'],
})

/** Pictures of `putPixels`: reading a canvas back takes longer than most effects. */
const inMemory = new WeakMap<ClipPicture, ImageData>()

/** Makes pixels a picture. Nobody else may draw on its canvas. */
export function putPixels(context: OffscreenCanvasRenderingContext2D, pixels: ImageData): OffscreenCanvas {
  const { canvas } = context
  if (canvas.width !== pixels.width) canvas.width = pixels.width
  if (canvas.height !== pixels.height) canvas.height = pixels.height
  context.putImageData(pixels, 0, 0)
  inMemory.set(canvas, pixels)
  return canvas
}

/** A picture's pixels at a size. */
export function readPixels(source: ClipPicture, width: number, height: number): Pixels {
  const known = inMemory.get(source)
  if (known?.width === width && known.height === height)
    return { width, height, data: new Uint8ClampedArray(known.data) }
  const context = surface('read', width, height)
  context.drawImage(source, 0, 0, width, height)
  return plainPixels(context.getImageData(0, 0, width, height))
}

/** Likewise, but in its own shape: there is nothing beside a picture that is narrower or lower. */
export function readUnstretched(source: ClipPicture, width: number, height: number): Pixels {
  const { width: wide, height: high } = fitInto(sizeOf(source), { width, height }, 'contain')
  // Sizes are rounded.
  if (wide > 0.98 * width && high > 0.98 * height) return readPixels(source, width, height)
  const context = surface('read', width, height)
  context.drawImage(source, (width - wide) / 2, (height - high) / 2, wide, high)
  return plainPixels(context.getImageData(0, 0, width, height))
}

export function paint({ data, width, height }: Pixels, context = surface('painted', width, height)) {
  context.putImageData(new ImageData(data, width, height), 0, 0)
  return context.canvas
}
