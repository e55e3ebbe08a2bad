import { clamp } from '@/common/basics'
import { hexToRgb, hslToRgbBytes, rgbBytesToHsl } from '../../colours'
import { copyPixels, mapColours } from '../../pixels'
import { boxMean, type Plane } from '../../planes'
import type { EffectOf } from '../../types'

/** Takes the light that a coloured background throws on what stands before it. */
export const applySpillSuppressor: EffectOf<'spill-suppressor'> = (
  image,
  { keyColor, suppressAmount, colorBalance },
) => {
  if (suppressAmount <= 0) return image
  const [keyHue] = rgbBytesToHsl(...hexToRgb(keyColor))
  return mapColours(image, (r, g, b) => {
    const [hue, saturation, lightness] = rgbBytesToHsl(r, g, b)
    const turn = Math.abs(hue - keyHue)
    const likeness = 1 - 6 * Math.min(turn, 1 - turn)
    if (likeness <= 0 || saturation === 0) return [r, g, b]
    const strength = (likeness * suppressAmount) / 100
    const turned = hue + (strength * colorBalance * 0.5) / 100
    return hslToRgbBytes(turned, saturation * (1 - strength), lightness)
  })
}

const SOLID = 250

/** Gives half-clear edges the colour of what lies further in, so that no background shines through them. */
export const applyOuterKey: EffectOf<'outerKey'> = (image, { radius, aggressiveness, spillColor }) => {
  if (aggressiveness <= 0) return image
  const out = copyPixels(image)
  const { width, height, data } = out
  const reach = Math.max(1, Math.round(radius))
  /** The mean of one byte of the solid pixels around each pixel, with nothing for the others. */
  const meanOfSolid = (channel: number) => {
    const plane = new Float32Array(width * height)
    for (let p = 0, i = 0; p < plane.length; p++, i += 4)
      if (data[i + 3]! >= SOLID) plane[p] = data[i + channel]!
    return boxMean(plane, width, reach, true)
  }
  const [red, green, blue, solid] = [0, 1, 2, 3].map(meanOfSolid) as [Plane, Plane, Plane, Plane]
  const colours = [red, green, blue]
  const spill = hexToRgb(spillColor)
  for (let pixel = 0, i = 0; i < data.length; pixel++, i += 4) {
    const alpha = data[i + 3]! / 255
    // Sums of running means never come back to exactly nothing.
    if (alpha === 0 || alpha >= 0.98 || solid[pixel]! < 0.01) continue
    const difference =
      (Math.abs(data[i]! - spill[0]) +
        Math.abs(data[i + 1]! - spill[1]) +
        Math.abs(data[i + 2]! - spill[2])) /
      255
    const amount = clamp(1 - difference / 3, 0, 1) * (aggressiveness / 100) * (1 - alpha)
    for (let c = 0; c < 3; c++)
      data[i + c] = data[i + c]! * (1 - amount) + ((colours[c]![pixel]! * 255) / solid[pixel]!) * amount
  }
  return out
}
