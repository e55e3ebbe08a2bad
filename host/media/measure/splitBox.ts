import type { Rect } from '@/common/geometry'
import { type Line, spansOf } from './boxLines'
import { isWholeFrame, NEW_PICTURE } from './boxRect'

interface Candidate {
  rect: Rect
  /** In cells of the grid, ends excluded. */
  left: number
  top: number
  right: number
  bottom: number
  cells: number
  ownJumps: number
  strength: number
}

/**
 * A box that uses borders of the frame as its own: the part between steady lines whose content jumps while
 * the rest stands still.
 */
export function splitBox(
  frames: readonly Uint8Array[],
  w: number,
  h: number,
  columns: readonly Line[],
  rows: readonly Line[],
): { rect: Rect; ownJumps: number } | null {
  const [gridW, gridH] = [w >> 1, h >> 1]
  const borders = (lines: readonly Line[], side: number) => [0, ...lines.map(({ at }) => at), side]
  const candidates = spansOf(borders(rows, h), h).flatMap((row) =>
    spansOf(borders(columns, w), w)
      .map(
        (column): Rect => ({ x: column.from, y: row.from, w: column.to - column.from, h: row.to - row.from }),
      )
      .filter((rect) => !isWholeFrame(rect, w, h))
      .map((rect) => onGrid(rect, gridW, gridH)),
  )
  const sums = new Uint32Array((gridW + 1) * (gridH + 1))
  const total = () => sums.at(-1)!
  for (let i = 1; i < frames.length; i++) {
    sumChanges(sums, frames[i - 1]!, frames[i]!, w, gridW, gridH)
    for (const candidate of candidates) {
      const { left, top, right, bottom, cells } = candidate
      const [above, below] = [top * (gridW + 1), bottom * (gridW + 1)]
      const inner = sums[below + right]! - sums[below + left]! - sums[above + right]! + sums[above + left]!
      const others = gridW * gridH - cells
      const inside = inner / cells
      const outside = others > 0 ? (total() - inner) / others : 0
      if (inside < NEW_PICTURE || outside >= inside / 3) continue
      candidate.ownJumps++
      candidate.strength += inside - outside
    }
  }
  let best: Candidate | null = null
  for (const candidate of candidates)
    if (candidate.ownJumps > 0 && candidate.strength > (best?.strength ?? 0)) best = candidate
  return best
}

/** One cell smaller on each side, so that the border itself doesn't count. */
function onGrid(rect: Rect, gridW: number, gridH: number): Candidate {
  const left = Math.round(rect.x / 2) + 1
  const top = Math.round(rect.y / 2) + 1
  const right = Math.min(gridW, Math.round((rect.x + rect.w) / 2) - 1)
  const bottom = Math.min(gridH, Math.round((rect.y + rect.h) / 2) - 1)
  const cells = Math.max(1, (right - left) * (bottom - top))
  return { rect, left, top, right, bottom, cells, ownJumps: 0, strength: 0 }
}

/** For every cell the change of all cells above and left of it: any block then takes four look-ups. */
function sumChanges(
  sums: Uint32Array,
  before: Uint8Array,
  frame: Uint8Array,
  w: number,
  gridW: number,
  gridH: number,
) {
  for (let y = 0; y < gridH; y++) {
    let row = 0
    for (let x = 0; x < gridW; x++) {
      const pixel = y * 2 * w + x * 2
      row += Math.abs(frame[pixel]! - before[pixel]!)
      const cell = (y + 1) * (gridW + 1) + x + 1
      sums[cell] = sums[cell - gridW - 1]! + row
    }
  }
}
