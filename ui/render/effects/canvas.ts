import { plainPixels } from './picture'
import type { Pixels } from './types'

export type EffectCanvas = OffscreenCanvasRenderingContext2D

export function canvasOf({ data, width, height }: Pixels): EffectCanvas {
  const context = emptyCanvas(width, height)
  context.putImageData(new ImageData(data, width, height), 0, 0)
  return context
}

export const emptyCanvas = (width: number, height: number): EffectCanvas =>
  new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!

export const pixelsOf = (context: EffectCanvas) =>
  plainPixels(context.getImageData(0, 0, context.canvas.width, context.canvas.height))
