import { copyPixels } from '../../pixels'
import type { Pixels } from '../../types'

/** The columns that an aperture lets through, for each row from `-reach` to `reach` around its middle. */
export interface Aperture {
  reach: number
  left: Int16Array
  right: Int16Array
}

/** Weights are whole numbers of this many parts, so that sums of them stay exact. */
const PARTS = 64

/** Running sums of the rows around the drawn one, so that any stretch of a row costs two readings. */
class RunningRows {
  readonly stride: number
  readonly sums: Int32Array
  private next = 0

  constructor(
    private readonly image: Pixels,
    private readonly reach: number,
    /** By the sum of the three colour codes. */
    private readonly weights: Int32Array,
  ) {
    this.stride = (image.width + 2 * reach + 1) * 5
    this.sums = new Int32Array(this.stride * (2 * reach + 1))
  }

  /** Where the sums of a row begin; rows beyond the edges are the outermost ones. */
  startOf(y: number): number {
    const row = Math.min(Math.max(y, 0), this.image.height - 1)
    while (this.next <= row) this.add(this.next++)
    return (row % (2 * this.reach + 1)) * this.stride
  }

  private add(row: number) {
    const { sums, weights, reach } = this
    const { data, width } = this.image
    let at = (row % (2 * reach + 1)) * this.stride
    sums.fill(0, at, at + 5)
    for (let x = -reach; x < width + reach; x++, at += 5) {
      const i = (row * width + Math.min(Math.max(x, 0), width - 1)) * 4
      const r = data[i]!
      const g = data[i + 1]!
      const b = data[i + 2]!
      const weight = weights[r + g + b]!
      sums[at + 5] = sums[at]! + r * weight
      sums[at + 6] = sums[at + 1]! + g * weight
      sums[at + 7] = sums[at + 2]! + b * weight
      sums[at + 8] = sums[at + 3]! + data[i + 3]! * weight
      sums[at + 9] = sums[at + 4]! + weight
    }
  }
}

interface ApertureBlur {
  /** The largest radius that `radiusAt` answers. */
  largest: number
  radiusAt(pixel: number): number
  /** A round one without it. */
  aperture?: Aperture
  /** How much a pixel with this mean of its colours counts. */
  weightOf?(mean: number): number
}

/** The mean of all pixels that a lens of its own radius for each pixel throws together. */
export function blurThroughAperture(image: Pixels, { largest, radiusAt, aperture, weightOf }: ApertureBlur) {
  const out = copyPixels(image)
  const { width, height, data } = out
  const reach = Math.ceil(largest)
  const weights = Int32Array.from({ length: 766 }, (_, sum) =>
    weightOf ? Math.round(weightOf(sum / 3) * PARTS) : 1,
  )
  const rows = new RunningRows(image, reach, weights)
  const { sums } = rows
  const starts = new Int32Array(2 * reach + 1)
  // Of the last radius: its neighbour most often has the same.
  const from = new Int32Array(2 * reach + 1)
  const to = new Int32Array(2 * reach + 1)
  let shaped = 0
  const shape = (radius: number) => {
    shaped = radius
    const tall = Math.floor(radius)
    for (let dy = -tall; dy <= tall; dy++) {
      const half = Math.floor(Math.sqrt(radius * radius - dy * dy))
      const row = dy + reach
      const left = aperture ? Math.max(-half, aperture.left[dy + aperture.reach]!) : -half
      const right = aperture ? Math.min(half, aperture.right[dy + aperture.reach]!) : half
      from[row] = (left + reach) * 5
      to[row] = Math.max(left, right + 1) * 5 + reach * 5
    }
  }
  for (let y = 0; y < height; y++) {
    for (let dy = -reach; dy <= reach; dy++) starts[dy + reach] = rows.startOf(y + dy)
    for (let x = 0, pixel = y * width; x < width; x++, pixel++) {
      const radius = radiusAt(pixel)
      if (radius < 0.5) continue
      if (radius !== shaped) shape(radius)
      const last = reach + Math.floor(radius)
      let r = 0
      let g = 0
      let b = 0
      let a = 0
      let weight = 0
      for (let row = 2 * reach - last; row <= last; row++) {
        const start = starts[row]! + x * 5
        const before = start + from[row]!
        const end = start + to[row]!
        r += sums[end]! - sums[before]!
        g += sums[end + 1]! - sums[before + 1]!
        b += sums[end + 2]! - sums[before + 2]!
        a += sums[end + 3]! - sums[before + 3]!
        weight += sums[end + 4]! - sums[before + 4]!
      }
      const i = pixel * 4
      data[i] = r / weight
      data[i + 1] = g / weight
      data[i + 2] = b / weight
      data[i + 3] = a / weight
    }
  }
  return out
}
