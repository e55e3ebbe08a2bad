import { joinedSpans } from '@/common/basics'
import type { PackView } from '../views'

/** A part of a sheet, as fractions of its width and height. */
type Region = readonly [x: number, y: number, width: number, height: number]
export type Regions = Partial<Record<PackView, Region>>
export type SheetKind = 'character' | 'object'

/** Where the figures of a sheet are asked to stand. */
export const SHEET_REGIONS: Readonly<Record<SheetKind, Regions>> = {
  character: {
    faceFront: [0, 0, 1 / 3, 1 / 2],
    face34: [0, 1 / 2, 1 / 3, 1 / 2],
    bodyFront: [1 / 3, 0, 1 / 6, 1],
    master: [1 / 2, 0, 1 / 6, 1],
    bodyProfile: [2 / 3, 0, 1 / 6, 1],
    bodyBack: [5 / 6, 0, 1 / 6, 1],
  },
  object: {
    master: [0, 0, 1 / 2, 1],
    detail: [0, 0, 1 / 2, 1],
    front: [1 / 2, 0, 1 / 6, 1],
    side: [2 / 3, 0, 1 / 6, 1],
    back: [5 / 6, 0, 1 / 6, 1],
  },
}

interface Pixels {
  width: number
  height: number
  /** Four bytes each: red, green, blue and alpha. */
  data: ArrayLike<number>
}

interface Run {
  start: number
  end: number
}
const lengthOf = ({ start, end }: Run) => end - start

/** Stretches of a profile that stand out; small gaps belong to them. */
function runsOf(profile: readonly number[], threshold: number, gap: number): Run[] {
  const inked = profile.flatMap((value, at) => (value > threshold ? [[at, at] as const] : []))
  return joinedSpans(inked, gap).map(([start, end]) => ({ start, end }))
}

const WITHIN = 0.7

const FIGURES = 4

/** As many figures as were asked for: a pair of shoes has a gap of its own, which is smaller than those between views. */
function joined(runs: readonly Run[]): Run[] {
  const row = [...runs]
  while (row.length > FIGURES) {
    const gaps = row.slice(1).map(({ start }, at) => start - row[at]!.end)
    const at = gaps.indexOf(Math.min(...gaps))
    // Views that stand in step are as many as they are.
    if (gaps[at]! > WITHIN * Math.max(...gaps)) break
    row.splice(at, 2, { start: row[at]!.start, end: row[at + 1]!.end })
  }
  return row
}

/** Sum of the differences of the three colours from which on a pixel is no background. */
const INK = 60
const ROWS_READ = 300
const MARGIN = 0.015

/** Whether a pixel belongs to a figure; the corners tell the background. */
function inkOf({ width, height, data }: Pixels) {
  const corners = [
    [2, 2],
    [width - 3, 2],
    [2, height - 3],
    [width - 3, height - 3],
  ] as const
  const ground = [0, 1, 2].map(
    (channel) => corners.reduce((sum, [x, y]) => sum + data[(y * width + x) * 4 + channel]!, 0) / 4,
  )
  return (x: number, y: number) => {
    const at = (y * width + x) * 4
    return ground.reduce((sum, value, channel) => sum + Math.abs(data[at + channel]! - value), 0) > INK
  }
}

function count(from: number, to: number, step: number, holds: (at: number) => boolean): number {
  let found = 0
  for (let at = from; at <= to; at += step) if (holds(at)) found++
  return found
}

const widest = (runs: readonly Run[], count: number) =>
  [...runs]
    .sort((a, b) => lengthOf(b) - lengthOf(a))
    .slice(0, count)
    .sort((a, b) => a.start - b.start)

/** Where the figures really stand; null when they can't be told apart. */
export function detectSheetRegions(pixels: Pixels, kind: SheetKind): Regions | null {
  const { width, height } = pixels
  const isInk = inkOf(pixels)
  const rowStep = Math.max(1, Math.floor(height / ROWS_READ))
  const columns = Array.from({ length: width }, (_, x) => count(0, height - 1, rowStep, (y) => isInk(x, y)))
  const figures = runsOf(columns, (height / rowStep) * 0.01, Math.round(width * 0.008)).filter(
    (run) => lengthOf(run) > width * 0.02,
  )
  const spread = ({ start, end }: Run, size: number): [number, number] => {
    const from = Math.max(0, start - size * MARGIN)
    return [from / size, (Math.min(size - 1, end + size * MARGIN) - from) / size]
  }
  const region = (column: Run, rows: Run = { start: 0, end: height - 1 }): Region => {
    const [x, w] = spread(column, width)
    const [y, h] = spread(rows, height)
    return [x, y, w, h]
  }

  if (kind === 'object') {
    if (figures.length < 4) return null
    const views = joined(figures)
    const [large] = [...views].sort((a, b) => lengthOf(b) - lengthOf(a))
    const [front, side, back] = views.filter(({ start }) => start > large!.start)
    if (!back) return null
    const whole = region(large!)
    return {
      master: whole,
      detail: whole,
      front: region(front!),
      side: region(side!),
      back: region(back),
    }
  }

  const [faces, ...others] = figures
  if (!faces || others.length < 4) return null
  const rows = Array.from({ length: height }, (_, y) => count(faces.start, faces.end, 2, (x) => isInk(x, y)))
  const heads = runsOf(rows, (lengthOf(faces) / 2) * 0.02, Math.round(height * 0.01)).filter(
    (run) => lengthOf(run) > height * 0.1,
  )
  if (heads.length < 2) return null
  const [front, turned] = widest(heads, 2)
  const [bodyFront, master, bodyProfile, bodyBack] = widest(others, 4)
  return {
    faceFront: region(faces, front),
    face34: region(faces, turned),
    bodyFront: region(bodyFront!),
    master: region(master!),
    bodyProfile: region(bodyProfile!),
    bodyBack: region(bodyBack!),
  }
}
