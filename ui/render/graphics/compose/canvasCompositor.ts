/*
 * Draws a frame layer by layer on a 2D canvas, in the order of the list. A layer goes straight
 * into the frame when the canvas knows its blend mode and neither matte nor motion blur is
 * involved; otherwise it is first drawn on a pool canvas and then laid over. Adjustment layers
 * rework what is there so far, and the background slips in behind at the end. Compositions inside
 * of others recurse through a renderer that keeps one compositor per level.
 */
import { type CompFrame, cutsAround, type FrameLayer } from '@/common/graphics'
import {
  type CreateCanvas,
  context2d,
  createCanvas,
  type DrawCanvas,
  type DrawContext,
  lazyTextMeasurer,
  releaseCanvas,
  resetContext,
  ScratchPool,
} from '../canvas'
import { RasterCache, type RasterContext, rasterizeLayer } from '../layer'
import { applyAdjustmentLayer } from './adjust'
import { CANVAS_BLEND_OPS, drawPlaced } from './blend'
import { meanOfMoments } from './mean'
import { indexMotionSamples, layersById, motionSamplesOf } from './motion'
import { drawRaster, type LayersById, matteSourceOf, placeLayerWithMatte } from './place'

/** What a frame lacks. */
export interface SkippedLayer {
  name: string
  error: unknown
}

interface CompositorOptions {
  createCanvas?: CreateCanvas
  /** Shared by the compositions in each other. */
  cache?: RasterCache
}

/** Draws frames on a plain canvas: everywhere, and for the compositions inside of others. */
export class CanvasLayerCompositor {
  private readonly warned = new Set<string>()
  private readonly cache: RasterCache
  /**
   * A cache that was handed in belongs to someone else and survives `dispose`; nested levels are
   * always in that position.
   */
  private readonly ownsCache: boolean
  private readonly nested: NestedCompRenderer
  /** Draws the single layers, also for who puts them together elsewhere. */
  readonly raster: RasterContext

  constructor(
    private readonly canvas: DrawCanvas,
    options: CompositorOptions = {},
  ) {
    const create = options.createCanvas ?? createCanvas
    this.ownsCache = !options.cache
    this.cache = options.cache ?? new RasterCache()
    this.nested = new NestedCompRenderer({ createCanvas: create, cache: this.cache })
    this.raster = {
      createCanvas: create,
      cache: this.cache,
      pool: new ScratchPool(create),
      measure: lazyTextMeasurer(create),
      renderPrecomp: (frame) => this.nested.render(frame),
      frameSize: { width: 0, height: 0 },
    }
  }

  /** Answers what could not be drawn; everything else is there. */
  render(frame: CompFrame): SkippedLayer[] {
    const { width, height } = frame
    // Placing layers clips them to this size, so it must be set before the first one is drawn.
    this.raster.frameSize = { width, height }
    const context = context2d(this.canvas)
    resetContext(context)
    context.clearRect(0, 0, width, height)
    const byId = layersById(frame)
    const motion = indexMotionSamples(frame)
    // An adjustment with nothing drawn beneath it is left out.
    let isEmpty = true
    const skipped = this.eachLayer(frame, (layer) => {
      resetContext(context)
      if (layer.source.kind !== 'adjustment') {
        if (this.drawLayer(context, layer, byId, motion)) isEmpty = false
      } else if (!isEmpty) applyAdjustmentLayer(context, layer, byId, frame, this.raster)
    })
    resetContext(context)
    if (frame.background && frame.background !== 'transparent') {
      // Goes behind the finished layers; painted earlier, it would be changed by the adjustments
      // too.
      context.globalCompositeOperation = 'destination-over'
      context.fillStyle = frame.background
      context.fillRect(0, 0, width, height)
      resetContext(context)
    }
    return skipped
  }

  /** One bad layer never stops a frame; it answers which ones are missing. */
  eachLayer({ layers }: CompFrame, draw: (layer: FrameLayer) => void): SkippedLayer[] {
    const skipped: SkippedLayer[] = []
    for (const layer of layers) {
      // A matte source is drawn only by way of the layers that it cuts.
      if (layer.isMatteSource || layer.source.kind === 'null') continue
      try {
        draw(layer)
      } catch (error) {
        this.warnOnce(layer.id, error)
        skipped.push({ name: layer.name, error })
      }
    }
    // Taken after the loop, since nested frames report their gaps while the layers are drawn.
    return [...skipped, ...this.nested.takeSkipped()]
  }

  /** Answers whether there was anything to draw. */
  private drawLayer(
    context: DrawContext,
    layer: FrameLayer,
    byId: LayersById,
    motion: readonly LayersById[] | null,
  ): boolean {
    // Such modes get a region as large as the frame, beyond the pixels that the layer touches.
    const isWhole = cutsAround(layer.blendMode)
    const moments = motionSamplesOf(motion, layer, byId)
    if (moments) {
      const blurred = meanOfMoments(moments, this.raster, isWhole)
      // Each moment's opacity is already in its weight, hence 1.
      if (blurred) drawPlaced(context, blurred, layer.blendMode, 1)
      return blurred !== null
    }
    // A `motionOnly` layer has no picture outside of its moments; the negated test also turns away
    // a NaN opacity.
    if (layer.motionOnly || !(layer.opacity > 0)) return false
    const operation = CANVAS_BLEND_OPS[layer.blendMode]
    if (operation && !layer.matte) {
      // Straight into the frame: only the pixels that the layer covers are touched.
      const drawn = rasterizeLayer(layer, this.raster)
      if (!drawn) return false
      context.globalAlpha = layer.opacity
      context.globalCompositeOperation = operation
      drawRaster(context, drawn, layer.world)
      return true
    }
    const placed = placeLayerWithMatte(layer, matteSourceOf(layer, byId), this.raster, { isWhole })
    if (placed) drawPlaced(context, placed, layer.blendMode, layer.opacity)
    return placed !== null
  }

  private warnOnce(key: string, error: unknown) {
    // A layer that fails in frame after frame would flood the console; its id is remembered as
    // long as the compositor lives.
    if (this.warned.has(key)) return
    this.warned.add(key)
    console.warn(`graphics: layer ${key} skipped this frame`, error)
  }

  clearCache() {
    this.cache.clear()
  }

  dispose() {
    if (this.ownsCache) this.cache.clear()
    this.raster.pool.clear()
    this.nested.dispose()
  }
}

/** Draws compositions that lie in others; each level has one canvas, used again and again. */
class NestedCompRenderer {
  private canvas: DrawCanvas | undefined
  private compositor: CanvasLayerCompositor | undefined
  private skipped: SkippedLayer[] = []

  constructor(private readonly options: Required<CompositorOptions>) {}

  render(frame: CompFrame): DrawCanvas {
    const { width, height } = frame
    this.canvas ??= this.options.createCanvas(width, height)
    // Setting a size clears a canvas even when the number is the same.
    if (this.canvas.width !== width) this.canvas.width = width
    if (this.canvas.height !== height) this.canvas.height = height
    // Made with the first nested frame: each compositor builds a renderer for the level below, so
    // making them at once would never end.
    this.compositor ??= new CanvasLayerCompositor(this.canvas, this.options)
    this.skipped.push(...this.compositor.render(frame))
    // The next render on this level draws over this canvas, so its picture must be used or copied
    // before.
    return this.canvas
  }

  takeSkipped(): SkippedLayer[] {
    // Hands the list over and empties it, so that no gap is reported twice.
    return this.skipped.splice(0)
  }

  dispose() {
    this.compositor?.dispose()
    if (this.canvas) releaseCanvas(this.canvas)
    this.canvas = this.compositor = undefined
  }
}
