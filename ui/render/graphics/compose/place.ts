import { type FrameLayer, type Mat3, type MatteMode, mat3Multiply, mat3Translate } from '@/common/graphics'
import { context2d, type DrawCanvas, type DrawContext, resetContext, setMatrix } from '../canvas'
import { type LayerRaster, type RasterContext, rasterizeLayer } from '../layer'
import { type Region, regionOf, wholeFrame } from './region'

/** A part of a frame with nothing but one layer. */
export interface Placed {
  /** May be larger than the region, which lies in its corner. */
  canvas: DrawCanvas
  region: Region
}

/** Puts a drawn layer where its matrix says, on a canvas that shows a region of the frame or all of it. */
export function drawRaster(
  context: DrawContext,
  { canvas, bounds, s }: LayerRaster,
  world: Mat3,
  { x, y }: Pick<Region, 'x' | 'y'> = { x: 0, y: 0 },
) {
  setMatrix(context, x === 0 && y === 0 ? world : mat3Multiply(mat3Translate(-x, -y), world))
  // A picture that is made much smaller would lose its thin lines.
  context.imageSmoothingQuality = 'medium'
  context.drawImage(canvas, bounds.x, bounds.y, canvas.width / s, canvas.height / s)
}

/** Puts a placed layer on a canvas whose corner lies at a pixel of the frame. */
export function copyPlaced(
  context: DrawContext,
  { canvas, region: { x, y, w, h } }: Placed,
  left = 0,
  top = 0,
) {
  context.drawImage(canvas, 0, 0, w, h, x - left, y - top, w, h)
}

/** Turns brightness into coverage. */
function lumaToAlpha(canvas: DrawCanvas, { w, h }: Region) {
  const context = context2d(canvas)
  const image = context.getImageData(0, 0, w, h)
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

export const matteSourceOf = ({ matte }: FrameLayer, byId: LayersById): FrameLayer | undefined =>
  matte ? byId.get(matte.layerId) : undefined

/** Leaves of a placed layer what its matte lets through; answers whether that can be anything. */
export function applyMatte(
  { canvas, region }: Placed,
  { mode }: NonNullable<FrameLayer['matte']>,
  source: FrameLayer,
  raster: RasterContext,
  name = 'matte',
): boolean {
  const drawn = rasterizeLayer(source, raster)
  if (!drawn) return isInverted(mode)
  const cover = raster.pool.room(name, region.w, region.h)
  const below = context2d(cover)
  below.globalAlpha = source.opacity
  drawRaster(below, drawn, source.world, region)
  resetContext(below)
  if (mode === 'luma' || mode === 'lumaInverted') lumaToAlpha(cover, region)
  const context = context2d(canvas)
  resetContext(context)
  context.globalCompositeOperation = isInverted(mode) ? 'destination-out' : 'destination-in'
  context.drawImage(cover, 0, 0)
  resetContext(context)
  return true
}

/** The layer as its matte lets it through; none when it shows nothing. */
export function placeLayerWithMatte(
  layer: FrameLayer,
  source: FrameLayer | undefined,
  raster: RasterContext,
  { isWhole = false, names: [name, matteName] = ['scratch', 'matte'] } = {},
): Placed | null {
  const { matte, world } = layer
  if (matte && !source) return null
  const drawn = rasterizeLayer(layer, raster)
  if (!drawn) return null
  const frame = wholeFrame(raster.frameSize)
  const region = isWhole ? frame : regionOf(drawn.bounds, world, frame)
  if (!region) return null
  const canvas = raster.pool.room(name!, region.w, region.h)
  const context = context2d(canvas)
  drawRaster(context, drawn, world, region)
  resetContext(context)
  const placed = { canvas, region }
  return matte && source && !applyMatte(placed, matte, source, raster, matteName) ? null : placed
}
