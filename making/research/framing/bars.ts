import type { CropWindow } from './crop'

const GRID = 64
const DARK = 18
/** A frame that is all dark has no bars. */
const ALL_DARK = 0.9
const LEAST = 0.03

/** Shares of the frame's height or width. */
const NONE = { top: 0, bottom: 0, left: 0, right: 0 }
export type BlackBars = typeof NONE

/** The bars that all given pictures of a film have, told from their brightness on a grid. */
export function blackBars(grids: readonly (readonly number[])[], size = GRID): BlackBars {
  const usable = grids.filter((grid) => grid.length === size * size)
  if (usable.length === 0) return NONE
  const lines = Array.from({ length: size }, (_, at) => at)
  const brightest = (cell: (line: number, along: number) => number) =>
    lines.map((line) => Math.max(...usable.flatMap((grid) => lines.map((along) => grid[cell(line, along)]!))))
  const dark = (levels: readonly number[]) => {
    const end = levels.findIndex((level) => level > DARK)
    return Math.min(end < 0 ? size : end, size / 2) / size
  }
  const rows = brightest((line, along) => line * size + along)
  const columns = brightest((line, along) => along * size + line)
  const bars = {
    top: dark(rows),
    bottom: dark(rows.toReversed()),
    left: dark(columns),
    right: dark(columns.toReversed()),
  }
  if (bars.top + bars.bottom >= ALL_DARK || bars.left + bars.right >= ALL_DARK) return NONE
  const real = (share: number) => (share < LEAST ? 0 : share)
  return { top: real(bars.top), bottom: real(bars.bottom), left: real(bars.left), right: real(bars.right) }
}

/** Moves a window off the bars, and makes it smaller where it is too large for what is left. */
export function windowInsideBars(
  window: CropWindow,
  bars: BlackBars,
  width: number,
  height: number,
  aspect: number,
): CropWindow {
  const left = Math.ceil(bars.left * width)
  const top = Math.ceil(bars.top * height)
  const right = Math.floor((1 - bars.right) * width)
  const bottom = Math.floor((1 - bars.bottom) * height)
  const { x, y, w, h } = window
  if (x >= left && y >= top && x + w <= right && y + h <= bottom) return window
  const across = Math.min(w, right - left, (bottom - top) * aspect)
  const size = { w: Math.floor(across), h: Math.floor(across / aspect) }
  const start = (middle: number, length: number, least: number, most: number) =>
    Math.max(least, Math.min(most - length, Math.round(middle - length / 2)))
  return {
    x: start(x + w / 2, size.w, left, right),
    y: start(y + h / 2, size.h, top, bottom),
    ...size,
    clear: window.clear,
    keep: window.keep,
    ...(window.fit && { fit: window.fit }),
  }
}
