import {
  type Bounds,
  cachedDrawBounds,
  type EvaluatedMask,
  type FrameSource,
  type Mat3,
  paddedDrawBounds,
  type TextMeasurer,
} from '@/common/graphics'
import { textLayerBounds } from './textBounds'

const MARGIN = 2

const MAX_RASTER_AREA = 16_777_216
const MAX_RASTER_SIDE = 16_384
const LEAST_SCALE = 1 / 8
const MOST_SCALE = 8
/** A turned layer is as large as before, but for the last digits. */
const CLOSE = 1e-6

const centred = (w: number, h: number): Bounds => ({ x: -w / 2, y: -h / 2, w, h })

export const grown = ({ x, y, w, h }: Bounds, by: number): Bounds => ({
  x: x - by,
  y: y - by,
  w: w + 2 * by,
  h: h + 2 * by,
})

export const maskFeather = (masks: readonly EvaluatedMask[]): number =>
  Math.max(0, ...masks.filter(({ mode }) => mode !== 'none').map(({ feather }) => feather))

/** What a layer shows, in its own space; none for one that shows nothing. */
export function layerContentBounds(source: FrameSource, measurer: TextMeasurer): Bounds | null {
  switch (source.kind) {
    case 'solid':
      return centred(...(source.size as [number, number]))
    case 'shape':
      return cachedDrawBounds(source).drawn
    case 'text':
      return textLayerBounds(source, measurer)
    case 'precomp':
      return centred(source.frame.width, source.frame.height)
    default:
      return null
  }
}

/** What the drawn layer must cover: its content with outlines and soft edges. */
export function layerGrownBounds(source: FrameSource, feather: number, measurer: TextMeasurer) {
  if (source.kind === 'shape') return paddedDrawBounds(cachedDrawBounds(source), feather, MARGIN)
  const bounds = layerContentBounds(source, measurer)
  if (!bounds) return null
  const stroke = source.kind === 'text' ? source.doc.strokeWidth : 0
  return grown(bounds, (Number.isFinite(stroke) ? Math.max(0, stroke) : 0) + Math.max(0, feather) + MARGIN)
}

export const rasterSize = ({ w, h }: Bounds, scale: number): [width: number, height: number] => [
  Math.max(1, Math.ceil(w * scale)),
  Math.max(1, Math.ceil(h * scale)),
]

/** Powers of two, so that a growing layer is drawn anew only now and then. */
export function layerRasterScale(world: Mat3, box: Bounds): number {
  const seen = Math.max(Math.hypot(world[0], world[3]), Math.hypot(world[1], world[4]))
  let scale =
    !Number.isFinite(seen) || seen <= 1 ? 1 : Math.min(MOST_SCALE, 2 ** Math.ceil(Math.log2(seen) - CLOSE))
  const isTooLarge = () => {
    const [width, height] = rasterSize(box, scale)
    return width * height > MAX_RASTER_AREA || Math.max(width, height) > MAX_RASTER_SIDE
  }
  while (scale > LEAST_SCALE && isTooLarge()) scale /= 2
  return scale
}
