/*
 * Darkens corners, adds grain, and imitates worn tape, writing to a copy whenever there is
 * something to do. Grain and tape noise are seeded from the time's frame index, and the numbers
 * are drawn in a fixed order, so a frame looks the same each time it is drawn.
 */
import { clamp } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { frameIndexAt } from '@/common/timeline'
import { copyPixels } from '../../pixels'
import type { EffectIn, EffectOf } from '../../types'

export const applyVignette: EffectOf<'vignette'> = (image, { amount, midpoint, roundness, feather }) => {
  if (amount <= 0) return image
  const out = copyPixels(image)
  const { width, height, data } = out
  const corner = Math.hypot(width, height) / 2
  const start = (midpoint / 100) * corner
  // At least one pixel, as the distance is divided by it below.
  const fade = Math.max((feather / 200) * corner, 1)
  // Roundness 50 gives a circle; at 100 vertical distances count 1.5 times, which darkens top and
  // bottom sooner.
  const stretch = 1 + (roundness - 50) / 100
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const away = Math.hypot(x + 0.5 - width / 2, (y + 0.5 - height / 2) * stretch)
      if (away <= start) continue
      // The square makes the shade set in gently: halfway through the fade, an amount of 80 takes
      // away only 20%.
      const shade = 1 - (Math.min((away - start) / fade, 1) ** 2 * amount) / 100
      for (let c = i; c < i + 3; c++) data[c]! *= shade
    }
  return out
}

const GRAINS_PER_SECOND = 25

export const applyGrain: EffectIn<'grain'> = (image, { amount, size }, { time }) => {
  const out = copyPixels(image)
  const { width, height, data } = out
  const random = seededRandom(frameIndexAt(time, GRAINS_PER_SECOND))
  // Cells grow with the height: at size 25 and 1000 rows each is 5 pixels wide.
  const wide = Math.max(1, height / (200 * Math.max(size / 25, 1)))
  const columns = Math.ceil(width / wide)
  // Two random numbers added make weak grains more common than strong ones. An amount of 100
  // reaches about 127 up or down.
  const grains = Float32Array.from(
    { length: columns * Math.ceil(height / wide) },
    () => ((random() + random() - 1) * amount * 255) / 200,
  )
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const grain = grains[Math.floor(y / wide) * columns + Math.floor(x / wide)]!
      for (let c = i; c < i + 3; c++) data[c]! += grain
    }
  return out
}

/** Lines that waver and darken, colours that run to the side, strips that slip, and noise. */
export const applyVHS: EffectIn<'vhs'> = (
  image,
  { distortion, noiseIntensity, colorBleed, trackingError },
  { time },
) => {
  const { width, height, data } = image
  const out = copyPixels(image)
  const to = out.data
  const bend = distortion / 100
  const noise = seededRandom(frameIndexAt(time, GRAINS_PER_SECOND))
  const bleed = Math.round((colorBleed / 100) * 0.005 * width)
  for (let y = 0, i = 0; y < height; y++) {
    // Twice a second all 20 strips move on to seeds that the last ones did not use.
    const strip = Math.floor((y / height) * 20) + frameIndexAt(time, 2) * 20
    // About 2% of the strips slip without tracking error, and 32% at 100.
    const slips = seededRandom(strip)() >= 0.98 - (0.3 * trackingError) / 100
    const sway = Math.sin((y / height) * 200 + time * 10) * 0.002 + (slips ? 0.05 : 0)
    const shift = Math.round(sway * bend * width)
    const shade = y % 2 ? 1 : 1 - bend * 0.15
    const sourceOf = (x: number) => (y * width + clamp(x + shift, 0, width - 1)) * 4
    for (let x = 0; x < width; x++, i += 4) {
      // One number serves all three colours, so the noise is grey.
      const grain = (noise() - 0.5) * noiseIntensity * 0.75
      const at = sourceOf(x)
      to[i] = (data[sourceOf(x + bleed)]! + grain) * shade
      to[i + 1] = (data[at + 1]! + grain) * shade
      to[i + 2] = (data[sourceOf(x - bleed) + 2]! + grain) * shade
      to[i + 3] = data[at + 3]!
    }
  }
  return out
}
