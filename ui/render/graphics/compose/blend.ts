import { clamp01 } from '@/common/basics'
import { type BlendMode, blendPixel, type Pixel, pixelSeed } from '@/common/graphics'
import type { DrawCanvas, DrawContext } from '../canvas'
import { context2d, resetContext } from '../canvas'

/** Modes that a canvas knows by itself; for all others its pixels are mixed by hand. */
export const CANVAS_BLEND_OPS: Partial<Record<BlendMode, GlobalCompositeOperation>> = {
  normal: 'source-over',
  multiply: 'multiply',
  screen: 'screen',
  overlay: 'overlay',
  darken: 'darken',
  lighten: 'lighten',
  colorDodge: 'color-dodge',
  colorBurn: 'color-burn',
  hardLight: 'hard-light',
  softLight: 'soft-light',
  difference: 'difference',
  exclusion: 'exclusion',
  hue: 'hue',
  saturation: 'saturation',
  color: 'color',
  luminosity: 'luminosity',
}

const premultiplied = (data: Uint8ClampedArray, i: number, opacity: number): Pixel => {
  const alpha = (data[i + 3]! / 255) * opacity
  return [(data[i]! / 255) * alpha, (data[i + 1]! / 255) * alpha, (data[i + 2]! / 255) * alpha, alpha]
}

/** Lays one picture over another of the same size. */
function compositeImage(
  target: Uint8ClampedArray,
  source: Uint8ClampedArray,
  mode: BlendMode,
  opacity: number,
): void {
  // Where nothing covers, only the modes that cut by coverage do something.
  const skipsEmpty = !/^stencil/.test(mode)
  for (let i = 0; i < target.length; i += 4) {
    if (skipsEmpty && source[i + 3] === 0) continue
    const pixel = i / 4
    const [r, g, b, a] = blendPixel(
      mode,
      premultiplied(source, i, opacity),
      premultiplied(target, i, 1),
      pixelSeed(pixel),
    )
    const alpha = clamp01(a)
    target[i] = alpha > 0 ? Math.round((r / alpha) * 255) : 0
    target[i + 1] = alpha > 0 ? Math.round((g / alpha) * 255) : 0
    target[i + 2] = alpha > 0 ? Math.round((b / alpha) * 255) : 0
    target[i + 3] = Math.round(alpha * 255)
  }
}

/** Lays a frame-sized canvas over the frame. */
export function drawLayerCanvas(context: DrawContext, canvas: DrawCanvas, mode: BlendMode, opacity: number) {
  const operation = CANVAS_BLEND_OPS[mode]
  resetContext(context)
  if (operation) {
    context.globalAlpha = opacity
    context.globalCompositeOperation = operation
    context.drawImage(canvas, 0, 0)
    resetContext(context)
    return
  }
  const { width, height } = canvas
  const below = context.getImageData(0, 0, width, height)
  const above = context2d(canvas).getImageData(0, 0, width, height)
  compositeImage(below.data, above.data, mode, opacity)
  context.putImageData(below, 0, 0)
}
