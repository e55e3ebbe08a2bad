/*
 * Draws a whole frame through the compositor on the graphics card. Each layer is first drawn by
 * itself on a canvas, then handed over with its matrix, opacity and matte; one with motion samples
 * is handed over as the mean of its moments instead. `eachLayer` leads through the layers and
 * gives back those it skipped, and `finish` lays the result over the background.
 */
import { type CompFrame, cutsAround, type FrameLayer, mat3Identity } from '@/common/graphics'
import { context2d, createCanvas, type DrawCanvas } from '../canvas'
import type { CanvasLayerCompositor, SkippedLayer } from '../compose/canvasCompositor'
import { meanOfMoments } from '../compose/mean'
import { indexMotionSamples, layersById, motionSamplesOf } from '../compose/motion'
import { copyPlaced } from '../compose/place'
import { type LayerRaster, rasterizeLayer } from '../layer'
import type { GlCompositor, PlacedRaster } from './glCompositor'

/**
 * One pixel, kept between calls, on which the canvas itself works out what a colour means.
 */
let colour: DrawCanvas | undefined

/** A colour of a style sheet as red, green, blue and alpha, the first three multiplied by the last. */
function backgroundOf(css: string): number[] {
  if (!css || css === 'transparent') return [0, 0, 0, 0]
  colour ??= createCanvas(1, 1)
  const context = context2d(colour)
  // Without this, a half-transparent colour would mix with the one before.
  context.clearRect(0, 0, 1, 1)
  context.fillStyle = css
  context.fillRect(0, 0, 1, 1)
  const [r = 0, g = 0, b = 0, a = 0] = context.getImageData(0, 0, 1, 1).data
  // The canvas gives its values not multiplied by alpha: 255, 0, 0, 128 becomes about 0.5, 0, 0,
  // 0.5.
  return [(r / 255) * (a / 255), (g / 255) * (a / 255), (b / 255) * (a / 255), a / 255]
}

/** Adjustment layers read the frame back, which takes away all that the card wins. */
export const isForGl = ({ layers, width, height }: CompFrame): boolean =>
  width > 0 && height > 0 && !layers.some(({ source }) => source.kind === 'adjustment')

/** Puts a frame together on the graphics card; its layers are drawn as everywhere. */
export function renderOnGl(
  gl: GlCompositor,
  compositor: CanvasLayerCompositor,
  frame: CompFrame,
): { canvas: DrawCanvas; skipped: SkippedLayer[] } {
  const { raster } = compositor
  const { width, height } = frame
  // Set before any layer is drawn, since drawing them works from this context.
  raster.frameSize = { width, height }
  gl.begin(width, height)
  const byId = layersById(frame)
  const motion = indexMotionSamples(frame)
  // These two canvases of the pool are drawn over by later layers, so an upload of them cannot be
  // used again.
  const isKept = (drawn: LayerRaster) =>
    drawn.canvas !== raster.pool.peek('uncached') && drawn.canvas !== raster.pool.peek('blurred')
  const placed = (layer: FrameLayer): PlacedRaster | null => {
    const drawn = rasterizeLayer(layer, raster)
    return drawn && { raster: drawn, world: layer.world }
  }

  const skipped = compositor.eachLayer(frame, (layer) => {
    const moments = motionSamplesOf(motion, layer, byId)
    if (moments) {
      const blurred = meanOfMoments(moments, raster, cutsAround(layer.blendMode))
      if (!blurred) return
      const { x, y, w, h } = blurred.region
      const canvas = raster.pool.get('blurred', w, h)
      copyPlaced(context2d(canvas), blurred, x, y)
      const drawn = { canvas, bounds: blurred.region, s: 1 }
      // The region is in pixels of the frame already, hence the identity matrix and `s` 1. Neither
      // opacity nor matte is applied from here on, so the mean has to contain them.
      gl.layer({ raster: drawn, world: mat3Identity() }, { ...layer, opacity: 1 }, null, isKept)
      return
    }
    // Written this way round, the test turns away NaN as well as 0.
    if (layer.motionOnly || !(layer.opacity > 0)) return
    const source = layer.matte && byId.get(layer.matte.layerId)
    // A matte whose layer is not in the frame hides the layer, even an inverted one.
    if (layer.matte && !source) return
    const own = placed(layer)
    if (!own) return
    // The opacity of the matte's own layer counts too: a solid one at 0.5 lets half of this layer
    // through. It is drawn only when the compositor asks.
    const matte = layer.matte &&
      source && { mode: layer.matte.mode, opacity: source.opacity, draw: () => placed(source) }
    gl.layer(own, layer, matte || null, isKept)
  })
  return { canvas: gl.finish(backgroundOf(frame.background)), skipped }
}
