import type { Plane } from './planes'

/** Calls `visit` with how steeply each value of a plane rises to the right and down, over `reach` pixels to each side. */
export function eachSlope(
  plane: Plane | Uint8ClampedArray,
  width: number,
  height: number,
  reach: number,
  visit: (p: number, right: number, down: number) => void,
): void {
  const step = Math.max(1, Math.round(reach))
  for (let y = 0, p = 0; y < height; y++) {
    const above = Math.max(y - step, 0) * width
    const row = y * width
    const below = Math.min(y + step, height - 1) * width
    for (let x = 0; x < width; x++, p++) {
      const left = x > step ? x - step : 0
      const right = x + step < width ? x + step : width - 1
      const a = plane[above + left]!
      const b = plane[above + right]!
      const c = plane[below + left]!
      const d = plane[below + right]!
      visit(
        p,
        b + 2 * plane[row + right]! + d - a - 2 * plane[row + left]! - c,
        c + 2 * plane[below + x]! + d - a - 2 * plane[above + x]! - b,
      )
    }
  }
}
