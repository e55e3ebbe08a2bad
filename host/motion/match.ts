export interface GrayPicture {
  data: Uint8Array
  width: number
  height: number
}

/** A square piece of a picture, made comparable: its mean is 0 and its length 1. */
export interface Patch {
  values: Float32Array
  /** Pixels from its middle to its sides. */
  half: number
}

/** One value between four pixels. */
export function valueAt({ data, width, height }: GrayPicture, x: number, y: number): number {
  const [cx, cy] = [Math.min(width - 1.001, Math.max(0, x)), Math.min(height - 1.001, Math.max(0, y))]
  const [left, top] = [Math.floor(cx), Math.floor(cy)]
  const [u, v] = [cx - left, cy - top]
  const at = top * width + left
  const upper = data[at]! * (1 - u) + data[at + 1]! * u
  const lower = data[at + width]! * (1 - u) + data[at + width + 1]! * u
  return upper * (1 - v) + lower * v
}

/** How the sides of a patch lie in its picture: across and down, one pixel each. */
type Sides = readonly [xAcross: number, xDown: number, yAcross: number, yDown: number]
const STRAIGHT: Sides = [1, 0, 0, 1]

export function patchAt(
  picture: GrayPicture,
  x: number,
  y: number,
  half: number,
  [xAcross, xDown, yAcross, yDown] = STRAIGHT,
): Patch {
  const side = 2 * half + 1
  const values = new Float32Array(side * side)
  let sum = 0
  for (let j = 0; j < side; j++)
    for (let i = 0; i < side; i++) {
      const [u, v] = [i - half, j - half]
      const value = valueAt(picture, x + xAcross * u + xDown * v, y + yAcross * u + yDown * v)
      values[j * side + i] = value
      sum += value
    }
  const mean = sum / values.length
  let energy = 0
  for (let i = 0; i < values.length; i++) energy += (values[i]! -= mean) ** 2
  const length = Math.sqrt(energy) || 1
  for (let i = 0; i < values.length; i++) values[i]! /= length
  return { values, half }
}

/** How much the pixels around a place differ from each other, in codes. */
export function contrastAt(picture: GrayPicture, x: number, y: number, half: number): number {
  let [sum, squares] = [0, 0]
  for (let j = -half; j <= half; j++)
    for (let i = -half; i <= half; i++) {
      const value = valueAt(picture, x + i, y + j)
      sum += value
      squares += value * value
    }
  const count = (2 * half + 1) ** 2
  return Math.sqrt(Math.max(0, squares / count - (sum / count) ** 2))
}

/** How alike a patch and the place at whole pixels are, -1 to 1; places beyond the edges are like nothing. */
function likeness(
  { data, width, height }: GrayPicture,
  { values, half }: Patch,
  x: number,
  y: number,
): number {
  if (x < half || y < half || x >= width - half || y >= height - half) return -1
  let [sum, squares, product, k] = [0, 0, 0, 0]
  for (let j = y - half; j <= y + half; j++) {
    const row = j * width
    for (let i = x - half; i <= x + half; i++) {
      const value = data[row + i]!
      sum += value
      squares += value * value
      product += value * values[k++]!
    }
  }
  const energy = squares - (sum * sum) / values.length
  return energy > 1 ? product / Math.sqrt(energy) : 0
}

interface Match {
  x: number
  y: number
  score: number
}

/** Where between three values in a row a peak lies, -0.5 to 0.5 from the middle one. */
const peak = (before: number, at: number, after: number) => {
  const bend = before - 2 * at + after
  return bend < -1e-9 ? Math.min(0.5, Math.max(-0.5, (before - after) / (2 * bend))) : 0
}

/** The place around a guess that looks most like a patch, finer than a pixel. */
export function findPatch(
  picture: GrayPicture,
  patch: Patch,
  guess: { x: number; y: number },
  reach: number,
): Match {
  const [cx, cy] = [Math.round(guess.x), Math.round(guess.y)]
  let best: Match = { x: cx, y: cy, score: -2 }
  const look = (x: number, y: number) => {
    const score = likeness(picture, patch, x, y)
    if (score > best.score) best = { x, y, score }
  }
  // Every second place first, then all around the best one.
  for (let y = cy - reach; y <= cy + reach; y += 2)
    for (let x = cx - reach; x <= cx + reach; x += 2) look(x, y)
  const { x: nearX, y: nearY } = best
  for (let y = nearY - 1; y <= nearY + 1; y++) for (let x = nearX - 1; x <= nearX + 1; x++) look(x, y)
  const { x, y, score } = best
  const at = (dx: number, dy: number) => likeness(picture, patch, x + dx, y + dy)
  return { x: x + peak(at(-1, 0), score, at(1, 0)), y: y + peak(at(0, -1), score, at(0, 1)), score }
}
