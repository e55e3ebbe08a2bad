/*
 * Applies an adjustment layer to the picture that is already on the frame's canvas. The effects
 * run on a pool copy, which is then mixed by blend mode, cut to the layer's coverage and faded in
 * by its opacity. The frame itself changes only in the last step, so the copy must be finished
 * before that. Coverage is drawn as an ordinary white layer, and left out where the layer spans
 * the whole frame.
 */
import { clamp01 } from '@/common/basics'
import type { Rect } from '@/common/geometry'
import {
  type CompFrame,
  capRasterScaleForBlur,
  type FrameLayer,
  mapAdjustmentEffectParams,
} from '@/common/graphics'
import { context2d, type DrawCanvas, type DrawContext, resetContext } from '../canvas'
import { applyLayerEffects } from '../effects/apply'
import type { RasterContext } from '../layer'
import { drawPlaced } from './blend'
import { type LayersById, matteSourceOf, placeLayerWithMatte } from './place'
import { wholeFrame } from './region'

type Size = Pick<Rect, 'w' | 'h'>

const isClose = (value: number, target: number) =>
  Math.abs(value - target) <= 1e-6 * Math.max(1, Math.abs(target))

/** Usually an adjustment works on everything, and nothing needs to be cut out. */
function coversWholeFrame(
  { world, masks, matte }: FrameLayer,
  { w, h }: Size,
  width: number,
  height: number,
) {
  // The layer's box is centred on its origin, so x and y are its middle on the frame. A box 960
  // wide at scale 2 with x = 960 spans 0 to 1920 and covers a frame of that width.
  const [a, b, x, d, e, y] = world
  if (matte || masks.some(({ mode }) => mode !== 'none')) return false
  if (Math.abs(b) > 1e-6 || Math.abs(d) > 1e-6 || a <= 0 || e <= 0) return false
  return (
    isClose(x - (a * w) / 2, 0) &&
    isClose(x + (a * w) / 2, width) &&
    isClose(y - (e * h) / 2, 0) &&
    isClose(y + (e * h) / 2, height)
  )
}

/** The frame so far with the effects over all of it. */
function adjusted(frame: DrawCanvas, layer: FrameLayer, size: Size, scale: number, raster: RasterContext) {
  const { width, height } = frame
  const effects = mapAdjustmentEffectParams(layer, size)
  const coarse = capRasterScaleForBlur(effects, scale)
  // Where the cap lowers the scale, the effects run on a smaller copy: 1 capped to 0.25 gives 4,
  // so 1920 × 1080 pixels are worked on at 480 × 270 and stretched back.
  const factor = Math.max(1, Math.round(scale / coarse))
  const canvas = raster.pool.get('adjusted', Math.ceil(width / factor), Math.ceil(height / factor))
  context2d(canvas).drawImage(frame, 0, 0, canvas.width, canvas.height)
  const whole = { x: 0, y: 0, ...size }
  applyLayerEffects(canvas, effects, coarse, { source: whole, padded: whole })
  if (factor === 1) return canvas
  const full = raster.pool.get('adjustedFull', width, height)
  context2d(full).drawImage(canvas, 0, 0, width, height)
  return full
}

/** Applies a layer's effects to everything beneath it, as far as the layer reaches. */
export function applyAdjustmentLayer(
  context: DrawContext,
  layer: FrameLayer,
  byId: LayersById,
  { width, height, outputScale = 1 }: CompFrame,
  raster: RasterContext,
): void {
  const opacity = clamp01(layer.opacity)
  if (layer.effects.length === 0 || opacity === 0) return
  const size = { w: width / outputScale, h: height / outputScale }
  const area = layer.compSize ? { w: layer.compSize[0], h: layer.compSize[1] } : size
  let coverage: DrawCanvas | null = null
  if (!coversWholeFrame(layer, area, width, height)) {
    const source = { kind: 'solid', color: '#ffffff', size: [area.w, area.h] } as const
    const cover: FrameLayer = { ...layer, source, effects: [], styles: [] }
    // `isWhole` keeps the cover's corner at the frame's corner, so that it can be laid at 0, 0
    // below.
    const placed = placeLayerWithMatte(cover, matteSourceOf(layer, byId), raster, {
      isWhole: true,
      names: ['adjCoverage', 'adjMatte'],
    })
    // Nothing is covered, for instance because the matte's layer is missing: the frame stays as it
    // is.
    if (!placed) return
    coverage = placed.canvas
  }
  let result = adjusted(context.canvas, layer, size, outputScale, raster)
  if (layer.blendMode !== 'normal') {
    const mixed = raster.pool.get('adjustedMix', width, height)
    const below = context2d(mixed)
    below.drawImage(context.canvas, 0, 0)
    // Opacity stays 1 here, because the final mix applies it.
    drawPlaced(below, { canvas: result, region: wholeFrame(result) }, layer.blendMode, 1)
    result = mixed
  }
  if (coverage) {
    const cut = context2d(result)
    resetContext(cut)
    cut.globalCompositeOperation = 'destination-in'
    cut.drawImage(coverage, 0, 0)
    resetContext(cut)
  }
  // Takes away as much of the old picture as comes of the new one; elsewhere no byte changes.
  resetContext(context)
  // With opacity 0.25 and full coverage the frame keeps 75 % and `lighter` adds 25 % of the
  // result; under half coverage 87.5 % stays and 12.5 % comes.
  context.globalAlpha = opacity
  context.globalCompositeOperation = 'destination-out'
  if (coverage) context.drawImage(coverage, 0, 0)
  else {
    context.fillStyle = '#000000'
    context.fillRect(0, 0, width, height)
  }
  context.globalCompositeOperation = 'lighter'
  context.drawImage(result, 0, 0)
  resetContext(context)
}
