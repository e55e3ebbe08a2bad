import type { FrameLayer, MatteMode } from '@/common/graphics'
import { context2d, type DrawCanvas, type DrawContext, resetContext, setMatrix } from '../canvas'
import { type LayerRaster, type RasterContext, rasterizeLayer } from '../layer'

/** Puts a drawn layer where it belongs in the frame. */
export function drawRaster(context: DrawContext, { canvas, bounds, s }: LayerRaster, { world }: FrameLayer) {
  setMatrix(context, world)
  // A picture that is made much smaller would lose its thin lines.
  context.imageSmoothingQuality = 'medium'
  context.drawImage(canvas, bounds.x, bounds.y, canvas.width / s, canvas.height / s)
}

/** A frame-sized canvas with nothing but the layer; none when it shows nothing. */
function placeLayer(
  layer: FrameLayer,
  raster: RasterContext,
  name: string,
  alpha: number,
): DrawCanvas | null {
  const drawn = rasterizeLayer(layer, raster)
  if (!drawn) return null
  const { width, height } = raster.frameSize
  const canvas = raster.pool.get(name, width, height)
  const context = context2d(canvas)
  context.globalAlpha = alpha
  drawRaster(context, drawn, layer)
  resetContext(context)
  return canvas
}

/** Turns brightness into coverage. */
function lumaToAlpha(canvas: DrawCanvas) {
  const context = context2d(canvas)
  const image = context.getImageData(0, 0, canvas.width, canvas.height)
  const { data } = image
  for (let i = 0; i < data.length; i += 4) {
    const light = 0.2126 * data[i]! + 0.7152 * data[i + 1]! + 0.0722 * data[i + 2]!
    data[i + 3] = Math.round((light * data[i + 3]!) / 255)
    data[i] = data[i + 1] = data[i + 2] = 255
  }
  context.putImageData(image, 0, 0)
}

export const isInverted = (mode: MatteMode) => mode === 'alphaInverted' || mode === 'lumaInverted'

export type LayersById = ReadonlyMap<string, FrameLayer>

/** A frame-sized canvas with the layer as its matte lets it through. */
export function placeLayerWithMatte(
  layer: FrameLayer,
  byId: LayersById,
  raster: RasterContext,
  [name, matteName] = ['scratch', 'matte'],
): DrawCanvas | null {
  const { matte } = layer
  const source = matte && byId.get(matte.layerId)
  if (matte && !source) return null
  const canvas = placeLayer(layer, raster, name!, 1)
  if (!canvas || !matte || !source) return canvas
  const cover = placeLayer(source, raster, matteName!, source.opacity)
  if (!cover) return isInverted(matte.mode) ? canvas : null
  if (matte.mode === 'luma' || matte.mode === 'lumaInverted') lumaToAlpha(cover)
  const context = context2d(canvas)
  context.globalCompositeOperation = isInverted(matte.mode) ? 'destination-out' : 'destination-in'
  context.drawImage(cover, 0, 0)
  resetContext(context)
  return canvas
}
