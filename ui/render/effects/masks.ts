import type { BezierMask } from '@/common/project'
import { expandMaskVertices } from '../geometry'
import { copyPixels } from './pixels'
import type { EffectFrame, Pixels } from './types'

/** Where the coverage is 0 the picture from before an effect, where it is 255 the one after it. */
export function blendByMaskCoverage(
  unaffected: Pixels,
  affected: Pixels,
  coverage: ArrayLike<number>,
): Pixels {
  const out = copyPixels(unaffected)
  const { data } = out
  for (let i = 0; i < data.length; i++) {
    const weight = coverage[i >> 2]! / 255
    data[i] = Math.floor(data[i]! * (1 - weight) + affected.data[i]! * weight + 0.5)
  }
  return out
}

type MaskContext = OffscreenCanvasRenderingContext2D

/** The named masks together, as opaque as they let an effect through; nothing when the clip has none of them. */
export function drawEffectMasks(
  bezierMasks: readonly BezierMask[],
  maskIds: readonly string[],
  width: number,
  height: number,
  { scale }: Pick<EffectFrame, 'scale'>,
): OffscreenCanvas | null {
  const masks = bezierMasks.filter(({ id, vertices }) => maskIds.includes(id) && vertices.length > 2)
  if (!masks.length) return null
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  // A first one that takes away does so from the whole picture, as where masks cut the clip.
  if (masks[0]!.mode === 'subtract' || masks[0]!.mode === 'intersect') context.fillRect(0, 0, width, height)
  for (const mask of masks) drawMask(context, mask)
  const feather = Math.max(...masks.map((mask) => mask.feather ?? 0)) * scale
  if (feather > 0) {
    const sharp = context.canvas.transferToImageBitmap()
    context.filter = `blur(${feather}px)`
    context.drawImage(sharp, 0, 0)
    sharp.close()
  }
  return context.canvas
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

const MODES: Record<NonNullable<BezierMask['mode']>, GlobalCompositeOperation> = {
  add: 'source-over',
  subtract: 'destination-out',
  intersect: 'destination-in',
  difference: 'xor',
}

function drawMask(context: MaskContext, mask: BezierMask) {
  const { width, height } = context.canvas
  const outline = outlineOf(mask, width, height)
  context.globalAlpha = (mask.opacity ?? 100) / 100
  context.globalCompositeOperation = MODES[mask.mode ?? 'add']
  if (mask.inverted) context.drawImage(allBut(outline, width, height), 0, 0)
  else context.fill(outline)
  context.globalAlpha = 1
  context.globalCompositeOperation = 'source-over'
}

function allBut(outline: Path2D, width: number, height: number): OffscreenCanvas {
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.fillRect(0, 0, width, height)
  context.globalCompositeOperation = 'destination-out'
  context.fill(outline)
  return context.canvas
}

function outlineOf({ vertices }: BezierMask, width: number, height: number): Path2D {
  const outline = new Path2D()
  const x = (percent: number) => (percent / 100) * width
  const y = (percent: number) => (percent / 100) * height
  const first = vertices[0]!
  outline.moveTo(x(first.x), y(first.y))
  for (const [i, from] of vertices.entries()) {
    const to = vertices[(i + 1) % vertices.length]!
    outline.bezierCurveTo(
      x(from.x + (from.outX ?? 0)),
      y(from.y + (from.outY ?? 0)),
      x(to.x + (to.inX ?? 0)),
      y(to.y + (to.inY ?? 0)),
      x(to.x),
      y(to.y),
    )
  }
  outline.closePath()
  return outline
}

interface Size {
  width: number
  height: number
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
      x: at(vertex.x, x),
      y: at(vertex.y, y),
      inX: (vertex.inX ?? 0) * x,
      inY: (vertex.inY ?? 0) * y,
      outX: (vertex.outX ?? 0) * x,
      outY: (vertex.outY ?? 0) * y,
    })),
  }))
}
