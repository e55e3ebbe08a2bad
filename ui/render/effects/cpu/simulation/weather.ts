import { clamp01 } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { hexToRgb } from '../../colours'
import { addGlow, eachPixelAlong, eachPixelAround } from '../../marks'
import type { EffectIn, Pixels } from '../../types'

/** The remainder that is never negative. */
const wrap = (value: number, length: number) => value - Math.floor(value / length) * length

// Turns are counted by the picture's size alone: what flies may grow on its way.

const WHITE = [255, 255, 255]

export const applyCCSnowfall: EffectIn<'snowfall'> = (
  image,
  { count, speed, size, variation, wind },
  { time },
) => {
  const { width, height, data } = image
  const varied = (value: number, chance: number, by: number) => value * (1 + ((chance - 0.5) * by) / 100)
  const [fallen, blown] = [speed.sum(0, time) * 2, wind.sum(0, time)]
  const [now, untilNow] = [variation.at(time), variation.mean(0, time)]
  for (let flake = 0; flake < count; flake++) {
    const random = seededRandom(12345 + flake)
    const radius = varied(size, random(), now)
    // Flakes go out of sight before they come back on the other side.
    const place = (start: number, way: number, length: number) =>
      wrap(start + way / length, 1) * (length + 2 * radius) - radius
    const sway = Math.sin(0.5 * time + flake) * wind.mean(0, time)
    const x = place(random(), sway + blown, width)
    const y = place(random(), varied(fallen, random(), untilNow), height)
    eachPixelAround(image, x, y, radius, (p, away) => addGlow(data, p * 4, WHITE, 1 - away / radius))
  }
  return image
}

export const applyCCRainfall: EffectIn<'rainfall'> = (
  image,
  { drops, speed, size, wind, opacity, spread, color },
  { time },
) => {
  const { width, height, data } = image
  const light = hexToRgb(color)
  const slant = wind / 100
  const turns = speed.sum(0, time) / height
  for (let drop = 0; drop < drops; drop++) {
    const random = seededRandom(123 + drop)
    const nearness = 0.5 + (random() * spread) / 100
    const length = size * nearness * 3
    const half = (size * nearness) / 10
    const fallen = random() + turns * nearness
    const fall = Math.floor(fallen)
    const way = (fallen - fall) * (height + length)
    const y = way - length
    const margin = Math.abs(slant) * length
    // Each fall begins elsewhere, and the wind has moved it since then only: it may turn at any time.
    const start = seededRandom(123 + drop + fall * 7919)() * (width + margin)
    const x = wrap(start + way * slant, width + margin) - Math.max(0, slant * length)
    const strength = (opacity / 100) * Math.min(1, nearness) * Math.min(1, 2 * half)
    eachPixelAlong(image, [x, y], [x + slant * length, y + length], half + 0.5, (p, away, along) =>
      addGlow(data, p * 4, light, clamp01(half + 0.5 - away) * strength * along),
    )
  }
  return image
}

/** Rings on the ground are seen from the side. */
const FLATNESS = 0.3

/** Calls `visit` with the pixels of a ring on the ground, and how near each is to its line: 1 on it, 0 at `reach`. */
function eachPixelOfRing(
  { width, height }: Pixels,
  x: number,
  y: number,
  radius: number,
  reach: number,
  visit: (p: number, near: number) => void,
) {
  const outer = radius + reach
  const inner = Math.max(0, radius - reach)
  const bottom = Math.min(height, Math.ceil(y + outer * FLATNESS))
  for (let row = Math.max(0, Math.floor(y - outer * FLATNESS)); row < bottom; row++) {
    const down = (row + 0.5 - y) / FLATNESS
    const far = Math.sqrt(Math.max(0, outer * outer - down * down))
    const hole = Math.sqrt(Math.max(0, inner * inner - down * down))
    for (let column = Math.max(0, Math.floor(x - far)); column < Math.min(width, x + far); column++) {
      const across = column + 0.5 - x
      // Nothing to see inside the ring.
      if (Math.abs(across) < hole - 1) {
        column = Math.floor(x + hole - 1)
        continue
      }
      const near = 1 - Math.abs(Math.hypot(across, down) - radius) / reach
      if (near > 0) visit(row * width + column, near)
    }
  }
}

const FALL = 0.3

/** Drops that fall on water and leave rings there. */
export const applyCCDrizzle: EffectIn<'puddle-rain'> = (
  image,
  { drops, rippleSize, rippleOpacity, color },
  { time, scale },
) => {
  const { width, height, data } = image
  const light = hexToRgb(color)
  for (let drop = 0; drop < drops; drop++) {
    const rhythm = seededRandom(77 + drop)
    const period = 1 + rhythm() * 2
    const turns = time / period + rhythm()
    const random = seededRandom(drop + Math.floor(turns) * 7919)
    const phase = turns - Math.floor(turns)
    const x = random() * width
    const ground = height * (0.7 + random() * 0.28)
    if (phase < FALL) {
      const y = (phase / FALL) * ground
      const half = 0.75 * scale
      eachPixelAlong(image, [x, y - 24 * scale], [x, y], half + 0.5, (p, away, along) =>
        addGlow(data, p * 4, light, clamp01(half + 0.5 - away) * 0.7 * along * Math.min(1, 2 * half)),
      )
      continue
    }
    const growth = (phase - FALL) / (1 - FALL)
    const radius = growth * rippleSize
    const strength = (rippleOpacity / 100) * (1 - growth)
    const line = 1.2 * scale
    eachPixelOfRing(image, x, ground, radius, line / FLATNESS, (p, near) =>
      addGlow(data, p * 4, light, near * strength),
    )
  }
  return image
}
