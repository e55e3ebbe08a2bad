import { clamp01, extentOf } from '@/common/basics'
import { newPixels } from '../../pixels'
import { seededRandom } from '../../random'
import { sampleInto } from '../../sampling'
import type { Pixels } from '../../types'

interface CardWipe {
  transition: number
  columns: number
  rows: number
  order: string
}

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

/** Cuts the clip into cards that turn away one after another. */
export function applyCardWipe(image: Pixels, { transition, columns, rows, order }: CardWipe): Pixels {
  if (transition <= 0) return image
  const { width, height, data } = image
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
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const column = Math.floor((x + 0.5) / halfWidth / 2)
      const row = Math.floor((y + 0.5) / halfHeight / 2)
      const angle = angles[row * across + column]!
      if (angle >= Math.PI / 2) continue
      const cx = (2 * column + 1) * halfWidth
      const cy = (2 * row + 1) * halfHeight
      const px = (x + 0.5 - cx) / halfWidth
      const tilt = PERSPECTIVE * Math.sin(angle)
      const u = px / (Math.cos(angle) - px * tilt)
      const v = ((y + 0.5 - cy) / halfHeight) * (1 + u * tilt)
      if (!(Math.abs(u) <= 1 && Math.abs(v) <= 1)) continue
      sampleInto(out.data, i, data, width, height, cx + u * halfWidth - 0.5, cy + v * halfHeight - 0.5)
      const light = 0.4 + 0.6 * Math.cos(angle)
      for (let c = i; c < i + 3; c++) out.data[c]! *= light
    }
  return out
}
