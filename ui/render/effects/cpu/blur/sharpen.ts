import { clamp } from '@/common/basics'
import type { ParamsOf } from '@/common/effects'
import type { Point } from '@/common/project'
import { onPremultiplied } from '../../alpha'
import { standOf } from '../../ownPicture'
import { copyPixels, newPixels } from '../../pixels'
import type { CpuFrame, Pixels } from '../../types'
import { applyBlur } from './box'

const soften = onPremultiplied(applyBlur)

/** Moves every pixel away from its blurred neighbourhood. */
export function applySharpen(image: Pixels, { amount, radius = 1 }: ParamsOf<'sharpen'>, frame: CpuFrame) {
  if (amount <= 0) return image
  const soft = soften(copyPixels(image), { radius: Math.max(1, radius) }, frame).data
  const out = copyPixels(image)
  const { data } = out
  // Nothing is softened by less than a pixel, and a whole one is too much on a small copy.
  const strength = (amount / 100) * (radius < 1 ? (radius * (radius + frame.scale)) / 2 : 1)
  for (let i = 0; i < data.length; i++)
    if ((i & 3) !== 3) data[i] = data[i]! + (data[i]! - soft[i]!) * strength
  return out
}

/** Pixels before and after a place, weighted so that edges stay steep. */
function cubicTaps(length: number, zoom: number, middle: number) {
  const weights = new Float64Array(length * 4)
  const places = new Int32Array(length * 4)
  for (let i = 0; i < length; i++) {
    const place = middle + (i - middle) / zoom
    const first = Math.floor(place)
    const t = place - first
    weights.set(
      [
        ((2 - t) * t - 1) * t * 0.5,
        ((3 * t - 5) * t * t + 2) * 0.5,
        ((4 - 3 * t) * t + 1) * t * 0.5,
        (t - 1) * t * t * 0.5,
      ],
      i * 4,
    )
    for (let k = 0; k < 4; k++) places[i * 4 + k] = clamp(first + k - 1, 0, length - 1)
  }
  return { weights, places }
}

function enlargeLines(image: Pixels, zoom: number, middle: Point, isVertical: boolean): Pixels {
  const { width, height, data } = image
  const out = newPixels(width, height)
  const { weights, places } = isVertical
    ? cubicTaps(height, zoom, middle.y)
    : cubicTaps(width, zoom, middle.x)
  const step = isVertical ? width * 4 : 4
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const tap = (isVertical ? y : x) * 4
      const start = isVertical ? x * 4 : y * width * 4
      for (let c = 0; c < 4; c++) {
        let value = 0
        for (let k = tap; k < tap + 4; k++) value += data[start + places[k]! * step + c]! * weights[k]!
        out.data[i + c] = value
      }
    }
  return out
}

const enlarge = onPremultiplied((image, zoom: number, frame: CpuFrame) => {
  const { x, y } = standOf(image, frame) ?? { x: image.width / 2, y: image.height / 2 }
  const middle = { x: x - 0.5, y: y - 0.5 }
  return enlargeLines(enlargeLines(image, zoom, middle, false), zoom, middle, true)
})

/** Shows the middle of the picture larger, or a title where it stands, with the sharpness that enlarging takes away. */
export function applyDetailPreservingUpscale(
  image: Pixels,
  { scale, detail }: ParamsOf<'detailPreservingUpscale'>,
  frame: CpuFrame,
): Pixels {
  const zoom = scale / 100
  if (zoom <= 1) return image
  return applySharpen(enlarge(image, zoom, frame), { amount: detail * 2, radius: zoom }, frame)
}
