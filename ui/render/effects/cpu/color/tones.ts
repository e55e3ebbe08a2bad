/*
 * Builds colour effects from three tone curves, one per channel. toneRule works out its tables
 * once, and the function it returns only reads them for each pixel: one maps a channel's own code,
 * the other holds a gain that is picked by the tone of the whole pixel.
 */
import { TONE_EFFECTS, type ToneCurves, type ToneEffect } from '@/common/effects'
import { channelTable, mapColours } from '../../pixels'
import type { CpuEffect } from '../../types'

const STEPS = 1024

/** What curves of tones make of a colour, half by its own brightness and half channel by channel, as the shader does. */
export function toneRule(curves: ToneCurves) {
  const codes = curves.map((curve) => channelTable((code) => 255 * curve(code / 255)))
  const [red, green, blue] = codes as [Uint8ClampedArray, Uint8ClampedArray, Uint8ClampedArray]
  // The gain is curve(x) / x; entry 0 borrows from entry 1, as it would divide by zero.
  const [redLight, greenLight, blueLight] = curves.map((curve) =>
    Float32Array.from(
      { length: STEPS + 1 },
      (_, i) => curve(Math.max(i, 1) / STEPS) / (Math.max(i, 1) / STEPS),
    ),
  ) as [Float32Array, Float32Array, Float32Array]
  return (r: number, g: number, b: number) => {
    const tone = (Math.max(r, g, b) + 0.2126 * r + 0.7152 * g + 0.0722 * b) / 510
    const at = Math.round(tone * STEPS)
    return [
      (r * redLight[at]! + red[r]!) / 2,
      (g * greenLight[at]! + green[g]!) / 2,
      (b * blueLight[at]! + blue[b]!) / 2,
    ] as const
  }
}

export const toneEffect =
  (id: ToneEffect): CpuEffect =>
  (image, params) =>
    mapColours(image, toneRule(TONE_EFFECTS[id](params as never)))
