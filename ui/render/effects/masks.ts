import { mixPixel } from '@/common/colour'
import type { Size } from '@/common/geometry'
import type { BezierMask } from '@/common/project'
import { expandMaskVertices, featherOf, maskPathData } from '../geometry'
import { MASK_OPERATIONS, type SoftStretch, softStretches } from '../masks'
import { type EffectCanvas, emptyCanvas } from './canvas'
import { copyPixels } from './pixels'
import type { EffectFrame, Pixels } from './types'

/** Where the coverage is 0 the picture from before an effect, where it is 255 the one after it. */
export function blendByMaskCoverage(unaffected: Pixels, affected: Pixels, coverage: ArrayLike<number>) {
  const out = copyPixels(unaffected)
  const { data } = out
  const after = affected.data
  for (let p = 0, i = 0; i < data.length; p++, i += 4)
    if (coverage[p]) mixPixel(data, i, data, i, after, i, coverage[p]! / 255)
  return out
}

/** The named masks together, as opaque as they let an effect through; nothing when the clip has none of them. */
export function drawEffectMasks(
  bezierMasks: readonly BezierMask[],
  maskIds: readonly string[],
  width: number,
  height: number,
  { scale }: Pick<EffectFrame, 'scale'>,
): OffscreenCanvas | null {
  const masks = bezierMasks.filter(({ id, vertices }) => maskIds.includes(id) && vertices.length > 2)
  const size = { width, height }
  if (!masks.length) return null
  const feather = featherOf(masks)
  if (feather !== null) return drawMasks(masks, size, feather * scale).canvas
  const sheet = newSheet(masks, width, height)
  for (const mask of masks) {
    const outline = softOutline({ ...mask, mode: 'add', opacity: 100, inverted: false }, size, scale)
    drawMask(sheet, mask, (context) => context.drawImage(outline, 0, 0), { ...size, detail: 1, margin: 0 })
  }
  return sheet.canvas
}

/** A mask alone that has a softness of its own, or several. */
function softOutline(mask: BezierMask, size: Size, scale: number): OffscreenCanvas {
  const feather = featherOf([mask])
  if (feather !== null) return drawMasks([mask], size, feather * scale).canvas
  const [sharpest, ...softer] = softStretches(mask.vertices, size)
  const result = drawMasks([mask], size, sharpest!.feather * scale)
  for (const stretch of softer) {
    const near = nearnessOf(stretch, size)
    const soft = drawMasks([mask], size, stretch.feather * scale)
    soft.globalCompositeOperation = 'destination-in'
    soft.drawImage(near, 0, 0, size.width, size.height)
    result.globalCompositeOperation = 'destination-out'
    result.drawImage(near, 0, 0, size.width, size.height)
    result.globalCompositeOperation = 'lighter'
    result.drawImage(soft.canvas, 0, 0)
  }
  return result.canvas
}

/** Longer side of a picture in which nothing is finer than a third of an outline. */
const ROUGH = 64

/** How much one softness holds at each place: all of it near its own stretch, falling off evenly. */
function nearnessOf({ places, reach }: SoftStretch, { width, height }: Size): OffscreenCanvas {
  const step = Math.max(width, height) / ROUGH
  const image = new ImageData(Math.ceil(width / step), Math.ceil(height / step))
  for (let y = 0, i = 3; y < image.height; y++)
    for (let x = 0; x < image.width; x++, i += 4) {
      const [right, down] = [((x + 0.5) / image.width) * width, ((y + 0.5) / image.height) * height]
      let nearest = Number.POSITIVE_INFINITY
      for (const place of places) {
        const square = (place.x - right) ** 2 + (place.y - down) ** 2
        if (square < nearest) nearest = square
      }
      image.data[i] = (255 * (1 - Math.sqrt(nearest) / reach)) / 0.8
    }
  const context = emptyCanvas(image.width, image.height)
  context.putImageData(image, 0, 0)
  return context.canvas
}

/** Of the widest softness that is drawn at full size: a wider one leaves nothing that a smaller picture lacks. */
const WIDEST = 8

/** A first mask that takes away does so from the whole picture, as where masks cut the clip. */
function newSheet([first]: readonly BezierMask[], width: number, height: number): EffectCanvas {
  const sheet = emptyCanvas(Math.ceil(width), Math.ceil(height))
  if (first!.mode === 'subtract' || first!.mode === 'intersect')
    sheet.fillRect(0, 0, sheet.canvas.width, sheet.canvas.height)
  return sheet
}

/** Masks as they lie on the picture and beyond it: softened at its edges, they would fade out there otherwise. */
function drawMasks(masks: readonly BezierMask[], size: Size, feather: number): EffectCanvas {
  const { width, height } = size
  const detail = Math.min(1, WIDEST / feather)
  const margin = feather * 3
  const sheet = newSheet(masks, (width + 2 * margin) * detail, (height + 2 * margin) * detail)
  const place: Place = { ...size, detail, margin }
  sheet.setTransform(detail, 0, 0, detail, margin * detail, margin * detail)
  for (const mask of masks) {
    const outline = new Path2D(maskPathData(mask.vertices, true, size))
    drawMask(sheet, mask, (context) => context.fill(outline), place)
  }
  if (!(feather > 0)) return sheet
  const { canvas } = sheet
  const wide = emptyCanvas(canvas.width, canvas.height)
  wide.filter = `blur(${feather * detail}px)`
  wide.drawImage(canvas, 0, 0)
  const soft = emptyCanvas(width, height)
  soft.drawImage(wide.canvas, -margin, -margin, canvas.width / detail, canvas.height / detail)
  return soft
}

/** The same as a byte for each pixel. */
export function rasterizeEffectMasks(...masks: Parameters<typeof drawEffectMasks>): Uint8Array | null {
  const canvas = drawEffectMasks(...masks)
  if (!canvas) return null
  const { width, height } = canvas
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height)
  const coverage = new Uint8Array(width * height)
  for (let i = 0; i < coverage.length; i++) coverage[i] = data[i * 4 + 3]!
  return coverage
}

interface Place extends Size {
  detail: number
  margin: number
}

type Draw = (context: EffectCanvas) => void

function drawMask(context: EffectCanvas, mask: BezierMask, outline: Draw, place: Place) {
  context.globalAlpha = (mask.opacity ?? 100) / 100
  context.globalCompositeOperation = MASK_OPERATIONS[mask.mode ?? 'add']
  if (mask.inverted) drawAllBut(context, outline, place)
  else outline(context)
  context.globalAlpha = 1
  context.globalCompositeOperation = 'source-over'
}

function drawAllBut(context: EffectCanvas, outline: Draw, { detail, margin }: Place) {
  const { width, height } = context.canvas
  const others = emptyCanvas(width, height)
  others.fillRect(0, 0, width, height)
  others.setTransform(detail, 0, 0, detail, margin * detail, margin * detail)
  others.globalCompositeOperation = 'destination-out'
  outline(others)
  context.drawImage(others.canvas, -margin, -margin, width / detail, height / detail)
}

/**
 * A clip's masks lie on the frame that its picture is fitted into. Effects are drawn on the picture alone, so they
 * need the masks there.
 */
export function masksOnPicture(
  masks: readonly BezierMask[],
  frame: Size,
  picture: Size,
  fit: 'contain' | 'cover',
): BezierMask[] {
  const choose = fit === 'cover' ? Math.max : Math.min
  const zoom = choose(frame.width / picture.width, frame.height / picture.height)
  const x = frame.width / (picture.width * zoom)
  const y = frame.height / (picture.height * zoom)
  const at = (percent: number, factor: number) => 50 + (percent - 50) * factor
  return masks.map((mask) => ({
    ...mask,
    feather: (mask.feather ?? 0) / zoom,
    vertices: expandMaskVertices(mask.vertices, mask.expansion ?? 0, frame).map((vertex) => ({
      ...vertex,
      ...(vertex.feather && { feather: vertex.feather / zoom }),
      x: at(vertex.x, x),
      y: at(vertex.y, y),
      inX: (vertex.inX ?? 0) * x,
      inY: (vertex.inY ?? 0) * y,
      outX: (vertex.outX ?? 0) * x,
      outY: (vertex.outY ?? 0) * y,
    })),
  }))
}

/** Masks of a clip as they lie in the frame where the clip does; percent of the frame before and after. */
export function movedMasks(masks: readonly BezierMask[], place: DOMMatrix, frame: Size): BezierMask[] {
  const moved = (x: number, y: number) => {
    const from = { x: ((x - 50) / 100) * frame.width, y: ((y - 50) / 100) * frame.height }
    const to = place.transformPoint(from)
    return { x: 50 + (to.x / to.w / frame.width) * 100, y: 50 + (to.y / to.w / frame.height) * 100 }
  }
  // A soft edge is as wide beside its clip as before.
  const zoom = Math.sqrt(Math.abs(place.a * place.d - place.b * place.c))
  const wider = <Key extends string>(of: Partial<Record<Key, number>>, ...keys: Key[]) =>
    Object.fromEntries(keys.flatMap((key) => (of[key] ? [[key, of[key] * zoom]] : [])))
  return masks.map((mask) => ({
    ...mask,
    ...wider(mask, 'feather', 'expansion'),
    vertices: mask.vertices.map((vertex) => {
      const at = moved(vertex.x, vertex.y)
      const into = moved(vertex.x + (vertex.inX ?? 0), vertex.y + (vertex.inY ?? 0))
      const out = moved(vertex.x + (vertex.outX ?? 0), vertex.y + (vertex.outY ?? 0))
      const handles = { inX: into.x - at.x, inY: into.y - at.y, outX: out.x - at.x, outY: out.y - at.y }
      return { ...vertex, ...at, ...handles, ...wider(vertex, 'feather') }
    }),
  }))
}
