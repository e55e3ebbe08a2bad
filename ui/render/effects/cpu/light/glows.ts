/*
 * Adds light to a picture in place, pixel by pixel, through the shared screen function. The
 * effects differ in where the light comes from: the picture itself, a fixed corner, or spots that
 * move with time. None of them keeps anything between calls, so the same input gives the same
 * picture.
 */
import { clamp } from '@/common/basics'
import { hexToRgb } from '../../colours'
import { screen } from '../../marks'
import { copyPixels } from '../../pixels'
import { meanAlong } from '../../sampling'
import type { EffectIn, EffectOf } from '../../types'

/** Lets the whole picture shine out of a centre, bright places most. */
export const applyCCLightBurst: EffectOf<'light-burst'> = (
  image,
  { centerX, centerY, intensity, rayLength, rayCount },
) => {
  if (intensity <= 0 || rayLength <= 0) return image
  const { width, height, data } = image
  // Rays are gathered from this copy, because the picture is overwritten while other pixels still
  // have to read from it.
  const light = copyPixels(image)
  // Multiplies each colour by itself and by alpha, which favours bright places: an opaque 255
  // stays 255, but 128 drops to about 64.
  for (let i = 0; i < data.length; i += 4)
    for (let c = i; c < i + 3; c++) light.data[c]! *= (data[c]! * data[i + 3]!) / 65025
  const reach = rayLength / 100
  const count = clamp(Math.round(rayCount), 2, 64)
  const [cx, cy] = [(centerX / 100) * width, (centerY / 100) * height]
  const ray = [0, 0, 0, 0]
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      // The step shrinks as the count grows, so more samples make a ray finer and not longer.
      meanAlong(ray, 0, light, x, y, ((cx - x) * reach) / count, ((cy - y) * reach) / count, count)
      screen(data, i, ray, intensity / 100)
    }
  return image
}

const CORNERS: Record<string, [x: number, y: number]> = {
  'top-left': [0, 0],
  'top-right': [1, 0],
  'bottom-left': [0, 1],
  'bottom-right': [1, 1],
  center: [0.5, 0.5],
}

export const applyLightLeak: EffectOf<'lightLeak'> = (image, { intensity, color, position }) => {
  const { width, height, data } = image
  const light = hexToRgb(color)
  const [left, top] = CORNERS[position] ?? CORNERS['top-right']!
  const diagonal = Math.hypot(width, height)
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const away = Math.hypot(x - left * width, y - top * height) / diagonal
      // Fades evenly to nothing at two thirds of the diagonal. From the centre, a corner is half a
      // diagonal away and still gets a quarter.
      const strength = ((1 - away * 1.5) * intensity) / 100
      if (strength > 0) screen(data, i, light, strength)
    }
  return image
}

/** Hot spots that wander at the picture's edges. */
export const applyFilmBurn: EffectIn<'filmBurn'> = (image, { intensity, spread }, { time }) => {
  const { width, height, data } = image
  // A spread below 1 counts as 1, which keeps the division by the reach from failing.
  const reach = (Math.hypot(width, height) * Math.max(spread, 1)) / 100
  const spots = [
    [0.2 + 0.1 * Math.sin(0.5 * time), 0.1],
    [0.8 + 0.1 * Math.cos(0.3 * time), 0.3],
    [0.9, 0.7 + 0.1 * Math.sin(0.7 * time)],
  ]
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      let heat = 0
      for (const [left, top] of spots)
        heat += Math.max(0, 1 - Math.hypot(x - left! * width, y - top! * height) / reach)
      // Overlapping spots add their heat, capped at 1. The colour goes with it, from (255, 200, 0)
      // when faint to (255, 255, 100) at full burn.
      const burn = Math.min(1, (heat * intensity) / 100)
      if (burn > 0) screen(data, i, [255, 200 + 55 * burn, 100 * burn], burn)
    }
  return image
}
