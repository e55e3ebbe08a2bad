/*
 * Takes red, green and blue of a pixel from three different places, so that colours come apart.
 * The effects only work out how far to shift and hand that to one shared loop, which writes to a
 * copy. The two glitches also give it a jump per row, drawn from random numbers seeded by the time
 * step, so the same time gives the same picture.
 */
import { clamp } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { frameIndexAt } from '@/common/timeline'
import { copyPixels } from '../../pixels'
import type { EffectIn, EffectOf, Pixels } from '../../types'

interface Split {
  image: Pixels
  /** Where red goes; blue goes as far the other way. */
  dx: number
  dy: number
  /** How many pixels a row has jumped to the side. */
  jumpOf?: (y: number) => number
  /** A panorama goes on at its other side. */
  wraps?: boolean
}

function splitColours({ image, dx, dy, jumpOf = () => 0, wraps = false }: Split): Pixels {
  const { width, height, data } = image
  const out = copyPixels(image)
  const to = out.data
  const shiftX = Math.round(dx)
  const shiftY = Math.round(dy)
  // The second remainder is for negative columns, as % keeps the sign: at width 8, column -2
  // becomes 6. Rows have no such choice and stop at the top and bottom.
  const column = wraps ? (x: number) => ((x % width) + width) % width : (x: number) => clamp(x, 0, width - 1)
  for (let y = 0, i = 0; y < height; y++) {
    const redRow = clamp(y - shiftY, 0, height - 1) * width
    const blueRow = clamp(y + shiftY, 0, height - 1) * width
    const jump = Math.round(jumpOf(y))
    for (let x = 0; x < width; x++, i += 4) {
      // The source lies against the shift: red read from the left shows up further right.
      const red = (redRow + column(x + jump - shiftX)) * 4
      const green = (y * width + column(x + jump)) * 4
      const blue = (blueRow + column(x + jump + shiftX)) * 4
      const [ra, ga, ba] = [data[red + 3]!, data[green + 3]!, data[blue + 3]!]
      const [r, g, b] = [data[red]! * ra, data[green + 1]! * ga, data[blue + 2]! * ba]
      // Where only one colour is there, what lies below is seen through the others.
      const alpha = Math.max((ra + ga + ba) / 3, r / 255, g / 255, b / 255)
      to[i] = r / (alpha || 1)
      to[i + 1] = g / (alpha || 1)
      to[i + 2] = b / (alpha || 1)
      to[i + 3] = alpha
    }
  }
  return out
}

export const applyChromaticAberration: EffectOf<'chromaticAberration'> = (
  image,
  { offsetX, offsetY, intensity },
) => {
  // Here the caller gets its own image back, not a copy.
  if (intensity <= 0) return image
  return splitColours({ image, dx: (offsetX * intensity) / 100, dy: (offsetY * intensity) / 100 })
}

export const applyRGBSplit: EffectOf<'rgbSplit'> = (image, { amount, angle }) => {
  const turn = (angle * Math.PI) / 180
  return amount > 0
    ? splitColours({ image, dx: Math.cos(turn) * amount, dy: Math.sin(turn) * amount })
    : image
}

export const applyVRChromaticAberration: EffectOf<'vr-chromatic-aberration'> = (
  image,
  { redShift, radialFalloff },
) => splitColours({ image, dx: (redShift * radialFalloff) / 100, dy: 0, wraps: true })

const JUMPS_PER_SECOND = 10

/** Every so many rows one is darker and trembles. */
export const applyGlitchScanlines: EffectIn<'glitchScanlines'> = (
  image,
  { intensity, scanlineGap, scanlineOpacity = 30, displacement, rgbSplit },
  { time, scale },
) => {
  if (intensity <= 0) return image
  const strength = intensity / 100
  const gap = Math.max(1, Math.round(scanlineGap * scale))
  const step = frameIndexAt(time, JUMPS_PER_SECOND)
  // Dividing by the gap gives a whole line number as seed. A displacement of 20 at half strength
  // moves a line up to 5 pixels either way.
  const jumpOf = (y: number) =>
    y % gap === 0 ? (seededRandom(y / gap + step * 7919)() - 0.5) * displacement * strength : 0
  const out = splitColours({ image, dx: rgbSplit * strength, dy: 0, jumpOf })
  const { width, height, data } = out
  // These are the same rows that jump, since both start at 0 and use one gap.
  for (let y = 0; y < height; y += gap)
    for (let i = y * width * 4; i < (y + 1) * width * 4; i += 4)
      for (let c = i; c < i + 3; c++) data[c]! *= 1 - (scanlineOpacity / 100) * strength
  return out
}

const BANDS = 36

/** Bands of a panorama jump around the viewer, and its colours come apart. */
export const applyVRDigitalGlitch: EffectIn<'vr-digital-glitch'> = (
  image,
  { intensity, colorSeparation },
  { time },
) => {
  if (intensity <= 0) return image
  const strength = intensity / 100
  const step = frameIndexAt(time, JUMPS_PER_SECOND)
  // Drawn once before the split, so that all rows of a band share one jump. At half strength about
  // 30% of the bands move, by up to 37 pixels or so either way at a width of 1000.
  const jumps = Array.from({ length: BANDS }, (_, band) => {
    const random = seededRandom(band + step * 7919)
    return random() < strength * 0.6 ? (random() - 0.5) * 0.15 * strength * image.width : 0
  })
  const jumpOf = (y: number) => jumps[Math.floor((y / image.height) * BANDS)]!
  return splitColours({ image, dx: colorSeparation * strength, dy: 0, jumpOf, wraps: true })
}
