/*
 * Redraws a picture as dots, pen lines or brush strokes. Dots and lines are worked out pixel by
 * pixel in turned coordinates, while brush strokes start from a grid of places and spread over the
 * pixels around them. Scribbled lines go straight into the given image; the other two write to a
 * copy, and brush strokes rely on that, as they keep reading the unpainted colours.
 */
import { clamp } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { hexToRgb } from '../../colours'
import { eachSlope } from '../../gradients'
import { copyPixels } from '../../pixels'
import { boxMean, lumaPlane } from '../../planes'
import type { EffectIn, EffectOf } from '../../types'

/** Black dots on white, larger where the picture is darker. */
export const applyHalftone: EffectOf<'halftone'> = (image, { dotSize, angle }) => {
  const out = copyPixels(image)
  const { width, height, data } = out
  const tones = lumaPlane(image)
  const size = Math.max(2, dotSize)
  const cos = Math.cos((angle * Math.PI) / 180)
  const sin = Math.sin((angle * Math.PI) / 180)
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const u = x * cos + y * sin
      const v = y * cos - x * sin
      const middleU = (Math.floor(u / size) + 0.5) * size
      const middleV = (Math.floor(v / size) + 0.5) * size
      // Turns the middle of the cell back into picture coordinates, so that all pixels of a cell
      // read one tone and agree on one radius.
      const toneX = clamp(Math.round(middleU * cos - middleV * sin), 0, width - 1)
      const toneY = clamp(Math.round(middleU * sin + middleV * cos), 0, height - 1)
      // At size 10 a tone of 51 gives a radius of 4; white gives 0 and black 5.
      const radius = (size / 2) * (1 - tones[toneY * width + toneX]! / 255)
      // The half pixel softens the rim. The upper limit keeps tiny dots faint: a radius of 0.1
      // gets at most 0.2 ink, and white gets none.
      const ink = clamp(radius - Math.hypot(u - middleU, v - middleV) + 0.5, 0, Math.min(1, 2 * radius))
      data.fill(255 * (1 - ink), i, i + 3)
    }
  return out
}

/** Lines as if drawn by hand over all that is not clear. */
export const applyScribble: EffectIn<'scribble'> = (
  image,
  { angle, spacing, strokeWidth, color, curviness },
  { scale },
) => {
  const { width, height, data } = image
  const ink = hexToRgb(color)
  const cos = Math.cos((angle * Math.PI) / 180)
  const sin = Math.sin((angle * Math.PI) / 180)
  const sway = (curviness / 100) * spacing
  // No wider than the spacing, so neighbouring lines never overlap and a pixel's cover stays
  // within 1.
  const half = Math.min(strokeWidth, spacing) / 2
  /** Lines may lie closer than pixels: of each pixel as much is drawn as they cover. */
  const inkUntil = (place: number) => {
    const line = Math.round(place / spacing)
    return 2 * half * line + clamp(place - line * spacing, -half, half)
  }
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      if (data[i + 3]! < 128) continue
      const across = x * cos + y * sin
      // Divided by the scale, so that a small copy shows the same waves as the full picture.
      const along = (y * cos - x * sin) / scale
      const line = Math.round(across / spacing)
      // The line number shifts both waves, so neighbouring lines do not sway alike. Together they
      // reach at most 2 either way.
      const wobble = Math.sin(along * 0.05 + line * 2.4) + Math.sin(along * 0.021 + line * 1.7)
      const place = across + wobble * sway
      const cover = inkUntil(place + 0.5) - inkUntil(place - 0.5)
      if (cover > 0) for (let c = 0; c < 3; c++) data[i + c]! += (ink[c]! - data[i + c]!) * cover
    }
  return image
}

/** Under a pixel, so that slanted strokes have no holes. */
const STEP = 0.75
/** A stroke ends where the picture differs this much from its colour, all channels together. */
const OTHER_COLOUR = 90

/** Paints the picture with strokes that follow its shapes. */
export const applyBrushStrokes: EffectOf<'brushStrokes'> = (
  image,
  { brushSize, strokeLength, sharpness, angle },
) => {
  const { width, height, data } = image
  const out = copyPixels(image)
  const to = out.data
  const size = Math.max(1, brushSize)
  const half = (size * Math.max(1, strokeLength)) / 2
  // Sharpness 0 mixes in about half of the stroke's colour, 100 replaces the pixel.
  const cover = Math.min(255, 128 + (sharpness / 100) * 127) / 255
  // Blurred well beyond the brush, so that strokes follow broad shapes and not fine grain.
  const shapes = boxMean(lumaPlane(image), width, Math.ceil(size * 1.5), true)
  const directions = new Float32Array(width * height)
  eachSlope(shapes, width, height, size / 2, (p, right, down) => {
    // A quarter turn from the slope, along the edge: where brightness changes only from left to
    // right, the stroke runs up and down.
    directions[p] = Math.atan2(-right, down)
  })
  // The fixed seed keeps the strokes from trembling between frames.
  const random = seededRandom(1)
  const isPainted = new Uint8Array(width * height)
  for (let top = size / 2; top < height; top += size)
    for (let left = size / 2; left < width; left += size) {
      const seed = Math.floor(top) * width + Math.floor(left)
      const direction = directions[seed]! + (angle * Math.PI) / 180 + (random() - 0.5) * 0.6
      const cos = Math.cos(direction)
      const sin = Math.sin(direction)
      const red = data[seed * 4]!
      const green = data[seed * 4 + 1]!
      const blue = data[seed * 4 + 2]!
      const paintAcross = (along: number) => {
        // Half a pixel makes rounding a cut.
        let px = left + cos * along + (sin * size) / 2 + 0.5
        let py = top + sin * along - (cos * size) / 2 + 0.5
        for (let across = 0; across <= size; across += STEP, px -= sin * STEP, py += cos * STEP) {
          if (px < 0 || py < 0 || px >= width || py >= height) continue
          const p = (py | 0) * width + (px | 0)
          // The first stroke to reach a pixel keeps it. Strokes overlap, and their steps are
          // shorter than a pixel, so without this a pixel would be mixed several times.
          if (isPainted[p]) continue
          isPainted[p] = 1
          const i = p * 4
          to[i]! += (red - data[i]!) * cover
          to[i + 1]! += (green - data[i + 1]!) * cover
          to[i + 2]! += (blue - data[i + 2]!) * cover
        }
      }
      // Compares with the unpainted colour at the stroke's start, alpha included. Places outside
      // the picture count as the nearest pixel at its border.
      const isSameAt = (along: number) => {
        const x = clamp(Math.round(left + cos * along), 0, width - 1)
        const y = clamp(Math.round(top + sin * along), 0, height - 1)
        let difference = 0
        for (let c = 0; c < 4; c++)
          difference += Math.abs(data[(y * width + x) * 4 + c]! - data[seed * 4 + c]!)
        return difference < OTHER_COLOUR
      }
      // Grows from the middle each way and stops at the first place that differs, so a stroke
      // doesn't leap over an edge. The middle always matches itself, so at least one cut is
      // painted.
      for (let along = 0; along <= half && isSameAt(along); along += STEP) paintAcross(along)
      for (let along = -STEP; along >= -half && isSameAt(along); along -= STEP) paintAcross(along)
    }
  return out
}
