import { clamp01, extentOf } from '@/common/basics'
import { newPixels } from '../../pixels'
import { seededRandom } from '../../random'
import { sampleInto } from '../../sampling'
import type { EffectOf } from '../../types'

/** When a card turns, from 0 to 1, by its place across and down. */
const ORDERS: Record<string, (u: number, v: number) => number> = {
  right: (u) => u,
  left: (u) => 1 - u,
  down: (_, v) => v,
  up: (_, v) => 1 - v,
}

/** How much of the wipe one card takes to turn away. */
const TURN = 0.4
const PERSPECTIVE = 0.35
/** So near to a card's edge, in pixels, its parts of a pixel are looked at one by one. */
const EDGE = 1.5

/** Cuts the clip into cards that turn away one after another. */
export const applyCardWipe: EffectOf<'cardWipe'> = (image, { transition, columns, rows, order }) => {
  if (transition <= 0) return image
  const { width, height } = image
  const across = Math.max(1, Math.round(columns))
  const down = Math.max(1, Math.round(rows))
  const halfWidth = width / across / 2
  const halfHeight = height / down / 2
  const random = seededRandom(42)
  const startOf = ORDERS[order] ?? random
  const starts = Array.from({ length: across * down }, (_, k) =>
    startOf((k % across) / across, Math.floor(k / across) / down),
  )
  // The last one turns until the end, however few there are.
  const passed = (transition / 100) * (extentOf(starts)[1] + TURN)
  const angles = starts.map((start) => clamp01((passed - start) / TURN + 1e-9) * (Math.PI / 2))
  const out = newPixels(width, height)
  const seen = { x: 0, y: 0, light: 1 }
  /** Finds what of the picture lies at a place, and answers how many pixels that is from the edge of its card. */
  const lookAt = (x: number, y: number): number => {
    const column = Math.floor(x / halfWidth / 2)
    const row = Math.floor(y / halfHeight / 2)
    const angle = angles[row * across + column]!
    if (angle >= Math.PI / 2) return Number.NEGATIVE_INFINITY
    const cos = Math.cos(angle)
    const cx = (2 * column + 1) * halfWidth
    const cy = (2 * row + 1) * halfHeight
    const px = (x - cx) / halfWidth
    const tilt = PERSPECTIVE * Math.sin(angle)
    const u = px / (cos - px * tilt)
    const v = ((y - cy) / halfHeight) * (1 + u * tilt)
    seen.x = cx + u * halfWidth
    seen.y = cy + v * halfHeight
    seen.light = 0.4 + 0.6 * cos
    // One that doesn't turn yet meets its neighbours.
    return angle === 0 ? EDGE : Math.min((1 - Math.abs(u)) * halfWidth * cos, (1 - Math.abs(v)) * halfHeight)
  }
  const sample = [0, 0, 0, 0]
  const sum = [0, 0, 0, 0]
  const add = (share: number) => {
    sampleInto(sample, 0, image, seen.x - 0.5, seen.y - 0.5)
    for (let c = 0; c < 4; c++) sum[c]! += sample[c]! * share * (c < 3 ? seen.light : 1)
  }
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const depth = lookAt(x + 0.5, y + 0.5)
      if (!(depth > -EDGE)) continue
      sum.fill(0)
      if (depth >= EDGE) add(1)
      else
        for (let n = 0; n < 9; n++)
          if (lookAt(x + ((n % 3) + 0.5) / 3, y + (Math.floor(n / 3) + 0.5) / 3) >= 0) add(1 / 9)
      for (let c = 0; c < 4; c++) out.data[i + c] = sum[c]!
    }
  return out
}
