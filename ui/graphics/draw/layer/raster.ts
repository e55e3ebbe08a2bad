/*
 * Draws a single layer into a picture of its own, masks included. A plan settles bounds, scale and
 * cache key first; a known key is answered from the cache, and otherwise the source is drawn,
 * masked and stored. Layers without a key use the pool's canvas named uncached, which the next
 * such layer may draw over, so their raster should be used at once.
 */
import {
  type Bounds,
  type Box,
  type FrameLayer,
  type FrameSource,
  type Mat3,
  mat3InvertAffine,
  mat3TransformPoint,
  type TextMeasurer,
  type Vec2,
} from '@/common/graphics'
import { cleared, type DrawContext, matrixOf, resetContext } from '../canvas'
import { layerGrownBounds, layerRasterScale, maskFeather, rasterSize } from './bounds'
import type { LayerRaster } from './cache'
import type { RasterContext } from './context'
import { layerCacheKey } from './keys'
import { applyMasks } from './masks'
import { paintShapeDraws } from './shape'
import { drawSolid } from './solid'
import { drawText } from './text'
import { type Sides, textOverflowSides } from './textBounds'

const CLIP_GRID = 64

/** The part of a layer's space that the frame can show, on a coarse grid, so that a moving layer keeps it. */
export function textClipRegion(
  world: Mat3,
  { width, height }: { width: number; height: number },
  margin: number,
): Box | null {
  // A layer squeezed to zero width or height has no inverse, so no region can be told.
  const inverse = mat3InvertAffine(world)
  if (!inverse) return null
  const corners: Vec2[] = [
    [0, 0],
    [width, 0],
    [width, height],
    [0, height],
  ]
  // A rotated layer can have any corner of the frame as its outermost, so all four are taken back
  // into layer space.
  const points = corners.map((corner) => mat3TransformPoint(inverse, corner))
  const xs = points.map(([x]) => x)
  const ys = points.map(([, y]) => y)
  // Rounds outwards to the grid. With a margin of 4, a lowest value of 10 becomes 0 and a highest
  // of 701 becomes 768; small moves mostly give the same numbers and so the same cache key.
  const low = (values: number[]) => Math.floor((Math.min(...values) - margin) / CLIP_GRID) * CLIP_GRID
  const high = (values: number[]) => Math.ceil((Math.max(...values) + margin) / CLIP_GRID) * CLIP_GRID
  const region = { x0: low(xs), y0: low(ys), x1: high(xs), y1: high(ys) }
  return Object.values(region).every(Number.isFinite) ? region : null
}

function drawSource(
  context: DrawContext,
  source: FrameSource,
  raster: RasterContext,
  measurer: TextMeasurer,
) {
  switch (source.kind) {
    case 'solid':
      return drawSolid(context, source)
    case 'shape': {
      const scratch = (name: string, width: number, height: number) => {
        const known = raster.pool.peek(name)
        return known?.width === width && known.height === height
          ? known
          : raster.pool.get(name, width, height)
      }
      return paintShapeDraws(context, source.draws, matrixOf(context), scratch)
    }
    case 'text':
      return drawText(context, source, measurer)
    case 'precomp': {
      const { width, height } = source.frame
      // drawImage throws for a canvas without width or height, so an empty composition is left
      // out.
      if (width > 0 && height > 0)
        context.drawImage(raster.renderPrecomp(source.frame), -width / 2, -height / 2, width, height)
    }
  }
}

const withSides = ({ x, y, w, h }: Bounds, { l, r, t, b }: Sides): Bounds => ({
  x: x - l,
  y: y - t,
  w: w + l + r,
  h: h + t + b,
})

interface Plan {
  bounds: Bounds
  scale: number
  key: string | null
}

/** How large a layer is drawn, and how finely. */
function planRaster(layer: FrameLayer, raster: RasterContext, measurer: TextMeasurer): Plan | null {
  const { source, world, masks } = layer
  const content = layerGrownBounds(source, maskFeather(masks), measurer)
  // Put as "not greater than zero", the test also refuses NaN, which a plain comparison with zero
  // would let through.
  if (!content || !(content.w > 0) || !(content.h > 0)) return null
  let bounds = content
  let clip: Box | null = null
  if (source.kind === 'text') {
    // Only animated text is limited to what the frame can show; other text gets no region, and so
    // no clip part in its key.
    const region = source.animators ? textClipRegion(world, raster.frameSize, 4) : null
    const { sides, clipped } = textOverflowSides(source, measurer, content, region)
    if (clipped) clip = region
    bounds = withSides(content, sides)
  }
  const scale = layerRasterScale(source, world, bounds)
  const key = layerCacheKey(layer, scale)
  // A clipped picture lacks what lies outside its region, so the region belongs in the key.
  // Otherwise the cache could answer with the part seen from another position.
  const suffix = clip ? `|clip:${[clip.x0, clip.y0, clip.x1, clip.y1].join()}` : ''
  return { bounds, scale, key: key && key + suffix }
}

/** Draws a layer by itself, with its masks; none when there is nothing to see. */
export function rasterizeLayer(layer: FrameLayer, raster: RasterContext): LayerRaster | null {
  const measurer = raster.measure()
  const plan = planRaster(layer, raster, measurer)
  if (!plan) return null
  const { bounds, scale, key } = plan
  const known = key && raster.cache.get(key)
  if (known) return known
  const [width, height] = rasterSize(bounds, scale)
  // The cache holds on to the canvas, so a layer with a key needs one that nobody else draws on.
  const canvas = key ? raster.createCanvas(width, height) : raster.pool.get('uncached', width, height)
  const context = cleared(canvas)
  // Moves the top left corner of the bounds to pixel 0, 0. With bounds.x at -50 and a scale of 2,
  // the offset is 100, and -50 lands at 2 * -50 + 100 = 0.
  context.setTransform(scale, 0, 0, scale, -bounds.x * scale, -bounds.y * scale)
  // Taken before the source is drawn, as the context is reset afterwards and the masks still need
  // this mapping.
  const base = context.getTransform()
  drawSource(context, layer.source, raster, measurer)
  resetContext(context)
  applyMasks(context, layer.masks, base, scale, raster.pool)
  const drawn: LayerRaster = { canvas, bounds, s: scale }
  if (key) raster.cache.set(key, drawn)
  return drawn
}
