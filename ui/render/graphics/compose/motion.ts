import { type CompFrame, type FrameLayer, mat3TransformPoint, type Vec2 } from '@/common/graphics'
import { context2d } from '../canvas'
import { layerCacheKey, type RasterContext, rasterizeLayer } from '../layer'
import { type LayersById, placeLayerWithMatte } from './place'

interface MotionSample {
  /** Missing while the layer isn't there yet, or not any more. */
  layer: FrameLayer | null
  byId: LayersById
}

export const layersById = ({ layers }: Pick<CompFrame, 'layers'>): LayersById =>
  new Map(layers.map((layer) => [layer.id, layer]))

/** The layers of each moment while the shutter is open. */
export const indexMotionSamples = ({ motionSamples }: CompFrame): LayersById[] | null =>
  motionSamples?.map(layersById) ?? null

const look = (layer: FrameLayer | undefined) =>
  layer && [layer.opacity, layer.blendMode, ...layer.world, layerCacheKey(layer, 1)].join('|')

/** The moments that a layer is mixed from; none for one that stands still. */
export function motionSamplesOf(
  index: readonly LayersById[] | null,
  layer: FrameLayer,
  byId: LayersById,
): MotionSample[] | null {
  const matte = layer.matte ? byId.get(layer.matte.layerId) : undefined
  if (!index || layer.kind === 'adjustment' || !(layer.motionBlur || matte?.motionBlur)) return null
  const moves = (one: FrameLayer | undefined) =>
    one?.motionBlur && (one.motionOnly || index.some((sample) => look(sample.get(one.id)) !== look(one)))
  if (!moves(layer) && !moves(matte)) return null
  return index.map((sample) => {
    const then = layer.motionBlur ? (sample.get(layer.id) ?? null) : layer
    const cover = matte && (matte.motionBlur ? sample.get(matte.id) : matte)
    const around = new Map(byId)
    if (matte) {
      if (cover) around.set(matte.id, cover)
      else around.delete(matte.id)
    }
    return { layer: then, byId: around }
  })
}

interface Rect {
  x: number
  y: number
  w: number
  h: number
}

/** The pixels of the frame that a layer can touch. */
function frameBounds(layer: FrameLayer, raster: RasterContext): Rect | null {
  const drawn = rasterizeLayer(layer, raster)
  if (!drawn) return null
  const { x, y, w, h } = drawn.bounds
  const corners: Vec2[] = [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ]
  const points = corners.map((corner) => mat3TransformPoint(layer.world, corner))
  const xs = points.map(([px]) => px)
  const ys = points.map(([, py]) => py)
  const { width, height } = raster.frameSize
  const left = Math.max(0, Math.floor(Math.min(...xs)) - 1)
  const top = Math.max(0, Math.floor(Math.min(...ys)) - 1)
  const right = Math.min(width, Math.ceil(Math.max(...xs)) + 1)
  const bottom = Math.min(height, Math.ceil(Math.max(...ys)) + 1)
  return right > left && bottom > top ? { x: left, y: top, w: right - left, h: bottom - top } : null
}

const union = (a: Rect | null, b: Rect | null): Rect | null => {
  if (!a || !b) return a ?? b
  const x = Math.min(a.x, b.x)
  const y = Math.min(a.y, b.y)
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y }
}

/** The mean of all moments, those without the layer included. */
export function accumulateMotionSamples(
  samples: readonly MotionSample[],
  raster: RasterContext,
): { image: ImageData; rect: Rect } | null {
  const shown = samples.filter(({ layer }) => layer && layer.opacity > 0)
  const rect = shown.reduce<Rect | null>((all, { layer }) => union(all, frameBounds(layer!, raster)), null)
  if (!rect) return null
  const sums = new Float32Array(rect.w * rect.h * 4)
  for (const { layer, byId } of shown) {
    const canvas = placeLayerWithMatte(layer!, byId, raster)
    if (!canvas) continue
    const { data } = context2d(canvas).getImageData(rect.x, rect.y, rect.w, rect.h)
    for (let i = 0; i < data.length; i += 4) {
      const alpha = data[i + 3]! * layer!.opacity
      if (alpha === 0) continue
      sums[i]! += data[i]! * alpha
      sums[i + 1]! += data[i + 1]! * alpha
      sums[i + 2]! += data[i + 2]! * alpha
      sums[i + 3]! += alpha
    }
  }
  const image = new ImageData(rect.w, rect.h)
  for (let i = 0; i < sums.length; i += 4) {
    const alpha = sums[i + 3]!
    if (alpha === 0) continue
    image.data[i] = sums[i]! / alpha
    image.data[i + 1] = sums[i + 1]! / alpha
    image.data[i + 2] = sums[i + 2]! / alpha
    image.data[i + 3] = alpha / samples.length
  }
  return { image, rect }
}
