import type { Rect } from '@/common/geometry'
import { type Line, spansOf } from './boxLines'

/** Grey levels that the content of a box changes by when it shows a new picture. */
export const NEW_PICTURE = 18
/** Wider and higher than this share, a box is the frame itself. */
const MAX_SIDE = 0.92

/** A border is found at the last pixel before it. */
const cellBehind = (at: number) => (at >> 1) + 1

/** What lies between two of some lines, or between one and a side of the frame, also in cells of the grid. */
const stretches = (lines: readonly Line[], side: number) =>
  spansOf([0, ...lines.map(({ at }) => at), side], side).map(({ from, to }) => ({
    from,
    length: to - from,
    first: from && cellBehind(from),
    end: Math.min(side >> 1, cellBehind(to)),
    isWhole: to - from > MAX_SIDE * side,
  }))

/**
 * The part between steady lines whose content jumps while the rest stands still. A room is full of such lines; of a
 * split screen some are the frame's own sides.
 */
export function changingBox(
  frames: readonly Uint8Array[],
  w: number,
  h: number,
  columns: readonly Line[],
  rows: readonly Line[],
): { rect: Rect; ownJumps: number } | null {
  const [gridW, gridH] = [w >> 1, h >> 1]
  const [across, down] = [stretches(columns, w), stretches(rows, h)]
  const ownJumps = new Uint32Array(across.length * down.length)
  const strengths = new Float64Array(ownJumps.length)
  const sums = new Int32Array((gridW + 1) * (gridH + 1))
  const band = new Int32Array(gridW + 1)
  const changeAt = (i: number) => changesOf(frames[i - 1], frames[i], w, gridW, gridH)
  let [last, now] = [changeAt(0), changeAt(1)]
  for (let i = 1; i < frames.length; i++) {
    const next = changeAt(i + 1)
    sumJumps(sums, [last, now, next], gridW, gridH)
    ;[last, now] = [now, next]
    const total = sums.at(-1)!
    let box = 0
    for (const row of down) {
      const [above, below] = [row.first * (gridW + 1), row.end * (gridW + 1)]
      for (let x = 0; x <= gridW; x++) band[x] = sums[below + x]! - sums[above + x]!
      for (const column of across) {
        const inner = band[column.end]! - band[column.first]!
        const cells = (row.end - row.first) * (column.end - column.first)
        const more = inner - NEW_PICTURE * cells
        const outside = (total - inner) / Math.max(1, gridW * gridH - cells)
        if (more > 0 && outside < inner / cells / 3 && !(row.isWhole && column.isWhole)) {
          ownJumps[box]!++
          strengths[box]! += more
        }
        box++
      }
    }
  }
  const best = strengths.reduce((most, strength, box) => (strength > strengths[most]! ? box : most), 0)
  if (!ownJumps[best]) return null
  const [row, column] = [down[Math.floor(best / across.length)]!, across[best % across.length]!]
  return {
    rect: { x: column.from, y: row.from, w: column.length, h: row.length },
    ownJumps: ownJumps[best],
  }
}

/** How much each cell changes from one frame to the next. */
function changesOf(
  before: Uint8Array | undefined,
  frame: Uint8Array | undefined,
  w: number,
  gridW: number,
  gridH: number,
): Uint8Array {
  const changes = new Uint8Array(gridW * gridH)
  if (!before || !frame) return changes
  for (let y = 0, cell = 0; y < gridH; y++)
    for (let pixel = y * 2 * w, x = 0; x < gridW; x++, pixel += 2, cell++)
      changes[cell] = Math.abs(frame[pixel]! - before[pixel]!)
  return changes
}

/**
 * For every cell how much it and all above and left of it change more than just before and after: what moves does so
 * all the time. Any block then takes four look-ups.
 */
function sumJumps(
  sums: Int32Array,
  [last, now, next]: readonly [Uint8Array, Uint8Array, Uint8Array],
  gridW: number,
  gridH: number,
) {
  for (let y = 0, cell = 0; y < gridH; y++) {
    let row = 0
    for (let x = 0; x < gridW; x++, cell++) {
      row += now[cell]! - Math.max(last[cell]!, next[cell]!)
      const sum = (y + 1) * (gridW + 1) + x + 1
      sums[sum] = sums[sum - gridW - 1]! + row
    }
  }
}
