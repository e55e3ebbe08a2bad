import { clamp01 } from '@/common/basics'
import { type BlendMode, blendPixel, type Pixel, pixelSeed } from '@/common/graphics'
import { context2d, type DrawContext, resetContext } from '../canvas'
import { copyPlaced, type Placed } from './place'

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

/** Whether a mode changes pixels that the layer doesn't cover. */
export const cutsAround = (mode: BlendMode) => mode.startsWith('stencil')

/** Lays one picture over another of the same size; `indexOf` tells which pixel of the frame each is. */
function compositeImage(
  target: Uint8ClampedArray,
  source: Uint8ClampedArray,
  mode: BlendMode,
  opacity: number,
  indexOf: (pixel: number) => number,
): void {
  const skipsEmpty = !cutsAround(mode)
  for (let i = 0; i < target.length; i += 4) {
    if (skipsEmpty && source[i + 3] === 0) continue
    const [r, g, b, a] = blendPixel(
      mode,
      premultiplied(source, i, opacity),
      premultiplied(target, i, 1),
      pixelSeed(indexOf(i / 4)),
    )
    const alpha = clamp01(a)
    target[i] = alpha > 0 ? Math.round((r / alpha) * 255) : 0
    target[i + 1] = alpha > 0 ? Math.round((g / alpha) * 255) : 0
    target[i + 2] = alpha > 0 ? Math.round((b / alpha) * 255) : 0
    target[i + 3] = Math.round(alpha * 255)
  }
}

/** Lays a placed layer over the frame. */
export function drawPlaced(context: DrawContext, placed: Placed, mode: BlendMode, opacity: number) {
  const operation = CANVAS_BLEND_OPS[mode]
  resetContext(context)
  if (operation) {
    context.globalAlpha = opacity
    context.globalCompositeOperation = operation
    copyPlaced(context, placed)
    resetContext(context)
    return
  }
  const { x, y, w, h } = placed.region
  const below = context.getImageData(x, y, w, h)
  const above = context2d(placed.canvas).getImageData(0, 0, w, h)
  const { width } = context.canvas
  const indexOf = (pixel: number) => (y + Math.floor(pixel / w)) * width + x + (pixel % w)
  compositeImage(below.data, above.data, mode, opacity, indexOf)
  context.putImageData(below, x, y)
}
