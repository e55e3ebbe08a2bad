/*
 * Mixes the moments of a moving layer into one blurred picture. It plans each moment, drops those
 * that show nothing and joins the regions they touch; then it adds them up in a `FineSum`, each
 * with its share. Moments that differ only in place are made from a few pictures moved by whole
 * pixels, where that is cheaper. A matte that stands still cuts the finished sum once; a moving
 * one cuts each moment before it is added.
 */
import { type FrameLayer, type Mat3, mat3TransformPoint } from '@/common/graphics'
import { context2d } from '../canvas'
import { type LayerPlan, type LayerRaster, planLayer, type RasterContext, rasterizeLayer } from '../layer'
import { FineSum } from './fineSum'
import type { Moment } from './motion'
import { applyMatte, copyPlaced, drawRaster, placeLayerWithMatte } from './place'
import { joined, type Region, regionOf, wholeFrame } from './region'
import { phasesOf } from './shifts'

interface Shown {
  layer: FrameLayer
  cover: FrameLayer | undefined
  plan: LayerPlan
  /** Of the mean. */
  weight: number
}

/**
 * Compares all but indices 2 and 5, which hold the place.
 */
const isShift = ([a, b, , c, d]: Mat3, [e, f, , g, h]: Mat3) => a === e && b === f && c === g && d === h

/** Moments that differ in nothing but their place, together. */
function byPlaceOnly(moments: readonly Shown[]): Shown[][] {
  const groups: Shown[][] = []
  for (const moment of moments) {
    const { plan, layer } = moment
    // A plan without a key is never grouped, since nothing shows that its picture is the same.
    const alike = groups.find(
      ([first]) => plan.key && first!.plan.key === plan.key && isShift(first!.layer.world, layer.world),
    )
    if (alike) alike.push(moment)
    else groups.push([moment])
  }
  return groups
}

/** What a picture costs that is laid between pixels, beside one that is moved by whole ones. */
const COST_BETWEEN = 4

/** What a layer is drawn at, and steps of a pixel, for moments that are moved from there. */
function gridOf(moments: readonly Shown[], { bounds, s }: LayerRaster): { base: Mat3; grid: number } {
  const [first, base, last] = [0, moments.length >> 1, moments.length - 1].map((i) => moments[i]!.layer.world)
  const [a, b, x, c, d, y] = base!
  // One pixel of the raster is one pixel of the frame here. The base is nudged until its corner is
  // whole: a left edge at 10.3 moves by -0.3.
  if (a === s && d === s && b === 0 && c === 0) {
    // Mixes of its own pixels are what a canvas draws too.
    const [left, top] = mat3TransformPoint(base!, [bounds.x, bounds.y])
    return { base: [a, b, x + Math.round(left) - left, c, d, y + Math.round(top) - top, 0, 0, 1], grid: 1 }
  }
  const way = Math.hypot(last![2] - first![2], last![5] - first![5])
  // When first and last lie more than 2 pixels apart, quarter steps do; shorter ways get
  // sixteenths.
  return { base: base!, grid: way > 2 ? 4 : 16 }
}

/** Adds moments that differ in their place only. */
function addShifted(sum: FineSum, region: Region, moments: readonly Shown[], raster: RasterContext) {
  const { layer, plan } = moments[0]!
  const drawn = rasterizeLayer(layer, raster, plan)
  if (!drawn) return
  const places = moments.map(({ layer: { world }, weight }) => ({ world, weight }))
  const { base, grid } = gridOf(moments, drawn)
  const phases = phasesOf(places, base, grid)
  // Sixteen moments drawn singly cost 64; as one phase with 17 shifts they cost 4 + 17 = 21.
  const cost = phases.reduce((all, { shifts }) => all + COST_BETWEEN + shifts.length, 0)
  if (cost > COST_BETWEEN * moments.length) {
    for (const { world, weight } of places)
      sum.add(weight, (context) => drawRaster(context, drawn, world, region))
    return
  }
  for (const { world, shifts } of phases) {
    const [xs, ys] = [shifts.map(({ x }) => x), shifts.map(({ y }) => y)]
    // A picture moved by x is read from x pixels further left. For a region from 100 to 150 and
    // shifts from 2 to 5 it must hold 95 to 148, so 50 + 5 - 2 = 53 pixels.
    const [right, bottom] = [Math.max(...xs), Math.max(...ys)]
    const reached = {
      x: region.x - right,
      y: region.y - bottom,
      w: region.w + right - Math.min(...xs),
      h: region.h + bottom - Math.min(...ys),
    }
    const own = regionOf(plan.padded, world, reached)
    if (!own) continue
    const picture = raster.pool.room('moment', own.w, own.h)
    drawRaster(context2d(picture), drawn, world, own)
    for (const { x, y, weight } of shifts)
      sum.add(weight, (context) =>
        copyPlaced(context, { canvas: picture, region: own }, region.x - x, region.y - y),
      )
  }
}

/** The mean of all moments, those without the layer included. */
export function meanOfMoments(moments: readonly Moment[], raster: RasterContext, isWhole = false) {
  const frame = wholeFrame(raster.frameSize)
  let region: Region | null = isWhole ? frame : null
  const shown: Shown[] = []
  for (const { layer, cover } of moments) {
    if (!layer || !(layer.opacity > 0) || (layer.matte && !cover)) continue
    const plan = planLayer(layer, raster)
    const touched = plan && regionOf(plan.padded, layer.world, frame)
    if (!touched) continue
    region = region ? joined(region, touched) : touched
    // Divided by all moments, also the dropped ones: shown in 6 of 8 at full opacity, the layer
    // ends at 0.75.
    shown.push({ layer, cover, plan, weight: layer.opacity / moments.length })
  }
  const first = shown[0]
  if (!first || !region) return null
  // The sum holds this canvas through all moments, so no step in between may ask the pool for the
  // same name.
  const sum = new FineSum(raster.pool, 'motionBlur', region.w, region.h)
  const { x, y } = region
  const { matte } = first.layer
  if (matte && shown.some(({ cover }) => cover !== first.cover)) {
    for (const { layer, cover, weight } of shown) {
      const placed = placeLayerWithMatte(layer, cover, raster)
      if (placed) sum.add(weight, (context) => copyPlaced(context, placed, x, y))
    }
  } else for (const alike of byPlaceOnly(shown)) addShifted(sum, region, alike, raster)
  const mean = { canvas: sum.canvas, region }
  const isStillCover = matte && first.cover && shown.every(({ cover }) => cover === first.cover)
  return isStillCover && !applyMatte(mean, matte, first.cover!, raster) ? null : mean
}
