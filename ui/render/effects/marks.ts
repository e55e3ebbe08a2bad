import type { Pixels } from './types'

type Colour = ArrayLike<number>

/** Lays a colour over a pixel, `share` of it opaque. */
export function layColour(data: Uint8ClampedArray, i: number, colour: Colour, share: number) {
  const before = (data[i + 3]! / 255) * (1 - share)
  const whole = before + share
  if (whole <= 0) return
  for (let c = 0; c < 3; c++) data[i + c] = (data[i + c]! * before + colour[c]! * share) / whole
  data[i + 3] = whole * 255
}

/** Lets light of a colour, 0 to 255, fall on a pixel without washing out what is bright already. */
export function screen(data: Uint8ClampedArray, i: number, colour: Colour, strength: number) {
  for (let c = 0; c < 3; c++) data[i + c] = 255 - ((255 - data[i + c]!) * (255 - colour[c]! * strength)) / 255
}

/** Lets light fall on a pixel. What is clear stays clear. */
export function addLight(data: Uint8ClampedArray, i: number, colour: Colour, strength: number) {
  for (let c = 0; c < 3; c++) data[i + c]! += colour[c]! * strength
}

/** The same with light that can be seen in front of nothing too. */
export function addGlow(data: Uint8ClampedArray, i: number, colour: Colour, strength: number) {
  const before = data[i + 3]! / 255
  if (before === 1) return addLight(data, i, colour, strength)
  const share = Math.min(1, strength)
  const whole = before + share * (1 - before)
  if (whole <= 0) return
  for (let c = 0; c < 3; c++) data[i + c] = (data[i + c]! * before + colour[c]! * strength) / whole
  data[i + 3] = whole * 255
}

type Size = Pick<Pixels, 'width' | 'height'>

/** Calls `visit` with each pixel up to `reach` pixels from a line, its distance and how far along the line it lies. */
export function eachPixelAlong(
  { width, height }: Size,
  [startX, startY]: readonly [number, number],
  [endX, endY]: readonly [number, number],
  reach: number,
  visit: (p: number, away: number, along: number) => void,
): void {
  const wayX = endX - startX
  const wayY = endY - startY
  const square = wayX * wayX + wayY * wayY || 1
  const right = Math.min(width, Math.ceil(Math.max(startX, endX) + reach))
  const bottom = Math.min(height, Math.ceil(Math.max(startY, endY) + reach))
  for (let y = Math.max(0, Math.floor(Math.min(startY, endY) - reach)); y < bottom; y++)
    for (let x = Math.max(0, Math.floor(Math.min(startX, endX) - reach)); x < right; x++) {
      const fromX = x + 0.5 - startX
      const fromY = y + 0.5 - startY
      const share = (fromX * wayX + fromY * wayY) / square
      const along = share < 0 ? 0 : share > 1 ? 1 : share
      const awayX = fromX - wayX * along
      const awayY = fromY - wayY * along
      const away = Math.sqrt(awayX * awayX + awayY * awayY)
      if (away <= reach) visit(y * width + x, away, along)
    }
}

/** The same around a spot. */
export const eachPixelAround = (
  size: Size,
  x: number,
  y: number,
  reach: number,
  visit: (p: number, away: number) => void,
) => eachPixelAlong(size, [x, y], [x, y], reach, visit)
