import {
  type Bounds,
  type Box,
  boundsThrough,
  capRasterScaleForBlur,
  effectStackReach,
  type FrameLayer,
  type FrameSource,
  type Mat3,
  mat3InvertAffine,
  scaleFrame,
} from '@/common/graphics'
import { cleared, type DrawContext, matrixOf, resetContext } from '../canvas'
import { applyLayerEffects } from '../effects/apply'
import { applyLayerStylesToCanvas, maxStyleReach, stylePadding } from '../styles'
import { grown, layerGrownBounds, layerRasterScale, maskFeather, rasterSize } from './bounds'
import type { LayerRaster } from './cache'
import type { RasterContext } from './context'
import { halvingsFor, reduced } from './halve'
import { layerCacheKey } from './keys'
import { applyMasks } from './masks'
import { paintShapeDraws } from './shape'
import { drawSolid } from './solid'
import { drawText } from './text'
import { type Sides, textOverflowSides } from './textBounds'

const CLIP_GRID = 64

/** The part of a layer's space that the frame can show, on a coarse grid, so that a moving layer keeps it. */
function textClipRegion(world: Mat3, { width, height }: { width: number; height: number }, margin: number) {
  const inverse = mat3InvertAffine(world)
  if (!inverse) return null
  const { x0, y0, x1, y1 } = boundsThrough(inverse, { x: 0, y: 0, w: width, h: height })
  const low = (edge: number) => Math.floor((edge - margin) / CLIP_GRID) * CLIP_GRID
  const high = (edge: number) => Math.ceil((edge + margin) / CLIP_GRID) * CLIP_GRID
  const region = { x0: low(x0), y0: low(y0), x1: high(x1), y1: high(y1) }
  return Object.values(region).every(Number.isFinite) ? region : null
}

function drawSource(context: DrawContext, source: FrameSource, raster: RasterContext, scale: number) {
  const measurer = raster.measure()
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
      if (width > 0 && height > 0)
        context.drawImage(
          raster.renderPrecomp(scaleFrame(source.frame, scale)),
          ...([-width / 2, -height / 2, width, height] as const),
        )
    }
  }
}

const withSides = ({ x, y, w, h }: Bounds, { l, r, t, b }: Sides): Bounds => ({
  x: x - l,
  y: y - t,
  w: w + l + r,
  h: h + t + b,
})

export interface LayerPlan {
  /** The layer with its outlines and soft edges. */
  source: Bounds
  /** With room for its effects, styles and letters that have moved away. */
  padded: Bounds
  scale: number
  key: string | null
}

/** Whether the pixels that a layer is drawn with are those of the frame. */
const liesOnPixels = ([a, b, x, c, d, y]: Mat3, scale: number) =>
  a === scale && d === scale && b === 0 && c === 0 && [x, y].every((v) => Math.abs(v - Math.round(v)) < 1e-3)

/** Grown to whole pixels: laid between those of the frame, letters and lines would be smoothed a second time. */
function onPixels({ x, y, w, h }: Bounds, scale: number): Bounds {
  const left = Math.floor(x * scale) / scale
  const top = Math.floor(y * scale) / scale
  return {
    x: left,
    y: top,
    w: Math.ceil((x + w) * scale) / scale - left,
    h: Math.ceil((y + h) * scale) / scale - top,
  }
}

const NO_SIDES: Sides = { l: 0, r: 0, t: 0, b: 0 }
/** Margin that styles need at the coarsest scale. */
const STYLE_ROOM = 32

/** How large a layer is drawn, and how finely; none when there is nothing to see. */
export function planLayer(layer: FrameLayer, raster: RasterContext): LayerPlan | null {
  const measurer = raster.measure()
  const { world, masks, effects, styles } = layer
  const source = layerGrownBounds(layer.source, maskFeather(masks), measurer)
  if (!source || !(source.w > 0) || !(source.h > 0)) return null
  const effectRoom = effectStackReach(effects, source)
  const styleRoom = maxStyleReach(styles)
  const scaleOf = (bounds: Bounds) => capRasterScaleForBlur(effects, layerRasterScale(world, bounds))

  let sides = NO_SIDES
  let clip: Box | null = null
  if (layer.source.kind === 'text') {
    const room = effectRoom + (styleRoom > 0 ? Math.ceil(styleRoom + STYLE_ROOM) : 0) + 4
    const region = layer.source.animators ? textClipRegion(world, raster.frameSize, room) : null
    const overflow = textOverflowSides(layer.source, measurer, source, region)
    sides = overflow.sides
    if (overflow.clipped) clip = region
  }

  let room = effectRoom + Math.ceil(styleRoom)
  let padded = withSides(grown(source, room), sides)
  let scale = scaleOf(padded)
  // A coarser picture needs more room for the same soft pixels, and more room may need a coarser picture.
  for (let round = 0; styleRoom > 0 && round < 5; round++) {
    const needed = effectRoom + Math.ceil(stylePadding(styles, scale) / scale)
    if (needed <= room) break
    room = needed
    padded = withSides(grown(source, room), sides)
    scale = Math.min(scale, scaleOf(padded))
  }
  const key = layerCacheKey(layer, scale)
  let suffix = clip ? `|clip:${[clip.x0, clip.y0, clip.x1, clip.y1].join()}` : ''
  // The edges of a text mean nothing, while those of a shape may be all there is to see of it.
  if (layer.source.kind === 'text') padded = onPixels(padded, scale)
  else if (layer.source.kind === 'shape' && liesOnPixels(world, scale)) {
    padded = onPixels(padded, scale)
    suffix = '|pixels'
  }
  return { source, padded, scale, key: key && key + suffix }
}

/** A composition that moves inside looks new in each picture: only what comes a second time is kept. */
const isWorthKeeping = (
  { source, effects, styles }: FrameLayer,
  { key }: LayerPlan,
  { cache }: RasterContext,
) => key !== null && (source.kind !== 'precomp' || effects.length + styles.length > 0 || cache.hasMet(key))

/** Draws a layer by itself, with its masks, effects and styles; none when there is nothing to see. */
export function rasterizeLayer(
  layer: FrameLayer,
  raster: RasterContext,
  plan = planLayer(layer, raster),
): LayerRaster | null {
  if (!plan) return null
  if (!isWorthKeeping(layer, plan, raster)) return drawLayer(layer, raster, { ...plan, key: null })
  const halvings = halvingsFor(layer.world, plan.scale)
  if (halvings === 0) return drawLayer(layer, raster, plan)
  const key = `${plan.key}|/${2 ** halvings}`
  const known = raster.cache.get(key)
  if (known) return known
  const small = reduced(drawLayer(layer, raster, plan), halvings, raster.createCanvas)
  raster.cache.set(key, small)
  return small
}

function drawLayer(layer: FrameLayer, raster: RasterContext, plan: LayerPlan): LayerRaster {
  const { source, padded, scale, key } = plan
  const known = key && raster.cache.get(key)
  if (known) return known
  const [width, height] = rasterSize(padded, scale)
  const canvas = key ? raster.createCanvas(width, height) : raster.pool.get('uncached', width, height)
  const context = cleared(canvas)
  context.setTransform(scale, 0, 0, scale, -padded.x * scale, -padded.y * scale)
  const base = context.getTransform()
  drawSource(context, layer.source, raster, scale)
  resetContext(context)
  applyMasks(context, layer.masks, base, scale, raster.pool)
  applyLayerEffects(canvas, layer.effects, scale, { source, padded })
  const x0 = (source.x - padded.x) * scale
  const y0 = (source.y - padded.y) * scale
  const box = { x0, y0, x1: x0 + source.w * scale, y1: y0 + source.h * scale }
  applyLayerStylesToCanvas(canvas, layer.styles, scale, box)
  const drawn: LayerRaster = { canvas, bounds: padded, s: scale }
  if (key) raster.cache.set(key, drawn)
  return drawn
}
