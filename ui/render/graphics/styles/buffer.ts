/*
 * Does the arithmetic that lays colours over, within or beneath a picture. A StyleBuffer takes the
 * bytes in as floats, is painted on in place and is written back once, so that styles following
 * each other don't round in between. layBeneath works on the bytes themselves and must come after
 * writeTo, which would overwrite its result.
 */
import { clamp01 } from '@/common/basics'
import { rgbOfHex } from '@/common/colour'
import { type BlendMode, blendPixel } from '@/common/graphics'
import type { Coverage } from './coverage'

export type Rgb = readonly [number, number, number]

/** Six hex digits; anything else is black. */
export function rgbOf(color: unknown): Rgb {
  const [r, g, b] = rgbOfHex(color) ?? [0, 0, 0]
  return [r / 255, g / 255, b / 255]
}

const SHARES = Float32Array.from({ length: 256 }, (_, value) => value / 255)

/** A picture under work: colours not multiplied by alpha, all parts from 0 to 1. */
export class StyleBuffer {
  constructor(
    readonly width: number,
    readonly height: number,
    readonly data = new Float32Array(width * height * 4),
  ) {}

  static of(bytes: Uint8ClampedArray, width: number, height: number) {
    const buffer = new StyleBuffer(width, height)
    const { data } = buffer
    for (let i = 0; i < bytes.length; i += 4) {
      // The colour of a clear pixel is dropped: the new array already holds zeros there.
      if (bytes[i + 3] === 0) continue
      for (let c = i; c < i + 4; c++) data[c] = SHARES[bytes[c]!]!
    }
    return buffer
  }

  writeTo(bytes: Uint8ClampedArray) {
    const { data } = this
    for (let i = 0; i < data.length; i += 4) {
      const isSeen = data[i + 3]! > 0
      for (let c = i; c < i + 4; c++) bytes[c] = isSeen ? Math.round(clamp01(data[c]!) * 255) : 0
    }
  }

  /** A colour over the picture, also where that is empty. */
  paintOver([r, g, b]: Rgb, { data: coverage }: Coverage, opacity: number) {
    const { data } = this
    for (let p = 0, i = 0; p < coverage.length; p++, i += 4) {
      const a = clamp01(coverage[p]! * opacity)
      if (a <= 0) continue
      // What lies below counts only as far as the new colour lets it through. With a = 0.5 over an
      // alpha of 0.5, below is 0.25 and alpha 0.75, so the new colour makes up two thirds of the
      // mix. The division is sound because a is above 0 here.
      const below = data[i + 3]! * (1 - a)
      const alpha = a + below
      data[i] = (r * a + data[i]! * below) / alpha
      data[i + 1] = (g * a + data[i + 1]! * below) / alpha
      data[i + 2] = (b * a + data[i + 2]! * below) / alpha
      data[i + 3] = alpha
    }
  }

  /** A colour only where the picture is. */
  paintAtop([r, g, b]: Rgb, { data: coverage }: Coverage, opacity: number) {
    const { data } = this
    for (let p = 0, i = 0; p < coverage.length; p++, i += 4) {
      // Alpha is read but not written in this method, so the outline of the picture stays the same
      // however often it is painted on.
      if (data[i + 3]! <= 0) continue
      const a = clamp01(coverage[p]! * opacity)
      data[i]! += (r - data[i]!) * a
      data[i + 1]! += (g - data[i + 1]!) * a
      data[i + 2]! += (b - data[i + 2]!) * a
    }
  }

  /** A colour for each pixel, mixed with the picture's own. */
  overlay(colorAt: (x: number, y: number) => Rgb, opacity: number, mode: BlendMode = 'normal') {
    const { data, width } = this
    const share = clamp01(opacity)
    if (share <= 0) return
    for (let p = 0, i = 0; i < data.length; p++, i += 4) {
      if (data[i + 3]! <= 0) continue
      const color = colorAt(p % width, Math.floor(p / width))
      if (mode === 'normal') {
        for (let c = 0; c < 3; c++) data[i + c]! += (color[c]! - data[i + c]!) * share
        continue
      }
      // The new colour goes in multiplied by its share, the picture's as if it were opaque. Its
      // real alpha thus has no part in the mix and stays untouched in the buffer.
      const [r, g, b, a] = blendPixel(
        mode,
        [color[0] * share, color[1] * share, color[2] * share, share],
        [data[i]!, data[i + 1]!, data[i + 2]!, 1],
        p,
      )
      data[i] = clamp01(r / (a || 1))
      data[i + 1] = clamp01(g / (a || 1))
      data[i + 2] = clamp01(b / (a || 1))
    }
  }
}

/** A colour, and how much of it there is at each pixel. */
export interface Shade {
  color: Rgb
  coverage: Coverage
  opacity: number
}

/** Lays shades beneath a picture's own bytes, each over those before it. */
export function layBeneath(bytes: Uint8ClampedArray, shades: readonly Shade[]) {
  for (let p = 0, i = 0; i < bytes.length; p++, i += 4) {
    const above = SHARES[bytes[i + 3]!]!
    // Nothing beneath an opaque pixel can be seen, which spares the inner loop for most of a solid
    // layer.
    if (above === 1) continue
    let r = 0
    let g = 0
    let b = 0
    let alpha = 0
    for (let k = 0; k < shades.length; k++) {
      const { color, coverage, opacity } = shades[k]!
      const a = clamp01(coverage.data[p]! * opacity)
      if (a <= 0) continue
      // The shades are first merged into one colour. Two of 0.5 each give 0.5, then 0.5 + 0.5 *
      // 0.5 = 0.75, with the later one on top.
      const rest = alpha * (1 - a)
      alpha = a + rest
      r = (color[0] * a + r * rest) / alpha
      g = (color[1] * a + g * rest) / alpha
      b = (color[2] * a + b * rest) / alpha
    }
    const below = alpha * (1 - above)
    if (below <= 0) continue
    const whole = above + below
    // The bytes run to 255 but the shades only to 1, hence the factor on one side. Where the
    // picture is clear, above is 0 and the shade's colour is taken unmixed.
    bytes[i] = (bytes[i]! * above + 255 * r * below) / whole
    bytes[i + 1] = (bytes[i + 1]! * above + 255 * g * below) / whole
    bytes[i + 2] = (bytes[i + 2]! * above + 255 * b * below) / whole
    bytes[i + 3] = 255 * whole
  }
}
