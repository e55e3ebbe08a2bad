/*
 * Lays a placed layer over the frame with the canvas's own blend operation or, for a mode missing
 * from the table, reads both blocks of pixels, mixes them and writes the result back.
 */
import { type BlendMode, compositeImage } from '@/common/graphics'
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
  // Turns a place in the block into one in the whole frame: with a region at 10, 5 that is 4 wide
  // and a frame 100 wide, pixel 6 becomes 6 * 100 + 10 + 2 = 612.
  const indexOf = (pixel: number) => (y + Math.floor(pixel / w)) * width + x + (pixel % w)
  compositeImage(below.data, above.data, mode, opacity, indexOf)
  // Overwrites pixels without regard to alpha or blend settings, so opacity must already be mixed
  // in.
  context.putImageData(below, x, y)
}
