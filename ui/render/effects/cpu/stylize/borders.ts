/*
 * Two effects that work on how much of the picture is covered. One eats into the opaque parts in
 * place, to a depth set by noise and held back where a shape is thin. The other lays a blurred,
 * tinted copy of the picture's alpha beneath it, in new pixels.
 */
import { clamp01 } from '@/common/basics'
import { seedNoisePermutation, simplexNoise2D } from '@/common/noise'
import { hexToRgb } from '../../colours'
import { distanceTo } from '../../distances'
import { newPixels } from '../../pixels'
import { boxMean, type Plane } from '../../planes'
import type { EffectIn, EffectOf } from '../../types'

/** How thick a shape is around each place, by how far the pixels there lie inside of it. */
function thickness(inside: Plane, width: number, reach: number): Plane {
  const thick = inside.slice()
  for (let step = 1; step < 2 * reach; step *= 2)
    for (const way of [step, step * width]) {
      // Each value is read before this pass raises it, going forward here and backward below, so a
      // value moves one step per pass. With a reach of 8 the steps 1, 2, 4 and 8 carry the largest
      // depth up to 15 pixels each way.
      for (let p = 0, q = way; q < thick.length; p++, q++) if (thick[q]! > thick[p]!) thick[p] = thick[q]!
      for (let q = thick.length - 1, p = q - way; p >= 0; p--, q--)
        if (thick[p]! > thick[q]!) thick[q] = thick[p]!
    }
  return thick
}

/** Gnaws at the edges of what is not clear, also where the picture ends. */
export const applyRoughenEdges: EffectIn<'roughenEdges'> = (
  image,
  { border, scale, complexity, evolution },
  frame,
) => {
  const { width, height, data } = image
  const inside = distanceTo(width, height, (p) => 1 - data[p * 4 + 3]! / 255)
  // Letters and thin lines stay: their middle is never reached.
  const thick = inside[0]! < width + height ? thickness(inside, width, border) : null
  const turn = (evolution * Math.PI) / 180
  const step = 1 / (scale * frame.scale)
  const noise = (x: number, y: number) => {
    let sum = 0
    let weight = 0
    for (let k = 0, a = 1, f = step; k < complexity; k++, a /= 2, f *= 2) {
      // Two noises that take turns: a full turn ends where it began.
      sum += a * Math.cos(turn) * simplexNoise2D(x * f, y * f)
      if (turn !== 0) sum += a * Math.sin(turn) * simplexNoise2D(x * f + 71.3, y * f - 37.9)
      weight += a
    }
    return sum / weight
  }
  // The fixed seed keeps the edge the same from frame to frame as long as the settings stay.
  seedNoisePermutation(0)
  for (let y = 0, p = 0; y < height; y++)
    for (let x = 0; x < width; x++, p++) {
      const depth = Math.min(inside[p]!, x + 1, y + 1, width - x, height - y)
      if (depth > border || data[p * 4 + 3] === 0) continue
      const most = thick ? Math.min(border, 0.45 * thick[p]!) : border
      data[p * 4 + 3]! *= clamp01(depth - most * clamp01(0.5 + 0.9 * noise(x, y)))
    }
  return image
}

export const applyDropShadow: EffectOf<'dropShadow'> = (
  { width, height, data },
  { offsetX, offsetY, blur, opacity, color },
) => {
  const right = Math.round(offsetX)
  const down = Math.round(offsetY)
  const cover = new Float32Array(width * height)
  // The bounds keep the source row inside the picture: 3 down starts at row 3, 3 up stops 3 rows
  // early.
  for (let y = Math.max(0, down); y < Math.min(height, height + down); y++)
    for (let x = Math.max(0, right); x < Math.min(width, width + right); x++)
      cover[y * width + x] = (data[((y - down) * width + x - right) * 4 + 3]! * opacity) / 25500
  const soft = boxMean(cover, width, Math.round(blur), true)
  const colour = hexToRgb(color)
  const out = newPixels(width, height)
  for (let p = 0, i = 0; p < soft.length; p++, i += 4) {
    const alpha = data[i + 3]! / 255
    // The shadow shows only as far as the picture lets it through: alpha 0.5 over a shadow of 0.4
    // gives 0.2 behind and 0.7 in all.
    const behind = soft[p]! * (1 - alpha)
    const whole = alpha + behind
    if (whole <= 0) continue
    for (let c = 0; c < 3; c++) out.data[i + c] = (data[i + c]! * alpha + colour[c]! * behind) / whole
    out.data[i + 3] = whole * 255
  }
  return out
}
