import {
  CLIP_SNAP_THRESHOLD_PX,
  type GuideAreas,
  type Size,
  SNAP_DISTANCE_PX,
  safeAreaGuideLines,
} from '@/common/geometry'
import type { Point } from '@/common/project'

export type Rect = Point & Size

/** Drawn while a clip snaps, in canvas pixels. */
export interface SnapLine {
  x1: number
  y1: number
  x2: number
  y2: number
  isOfClip?: boolean
}

export interface SnapSettings {
  guides?: readonly { orientation: string; position: number; locked?: boolean }[]
  gridSnap?: boolean
  gridSpacing?: number
  safeAreas?: GuideAreas
}

function linesAlong(orientation: string, length: number, settings: SnapSettings): number[] {
  const spacing = settings.gridSpacing || 50
  const grid = settings.gridSnap
    ? Array.from({ length: Math.floor(length / spacing) + 1 }, (_, i) => i * spacing)
    : []
  const own = (settings.guides ?? []).filter((guide) => guide.orientation === orientation && !guide.locked)
  return [
    ...[0, 1, 2, 3, 4].map((quarter) => (quarter * length) / 4),
    ...safeAreaGuideLines(settings.safeAreas, length),
    ...grid,
    ...own.map(({ position }) => position),
  ]
}

/** Places along an axis that can lie on a line. */
const marksOf = (start: number, size: number) => [start, start + size / 2, start + size]

/** The shortest way of any mark onto any line, with the lines that it then lies on. */
function nearest(marks: readonly number[], lines: readonly number[], reach: number) {
  let best: number | null = null
  for (const line of lines)
    for (const mark of marks) {
      const way = line - mark
      if (Math.abs(way) < reach && (best === null || Math.abs(way) < Math.abs(best))) best = way
    }
  const met = lines.filter((line) => marks.some((mark) => Math.abs(mark + (best ?? 0) - line) < 0.5))
  return { way: best, met: best === null ? [] : met }
}

/** A box near the middle of the canvas goes there, whatever else its edges are near to. */
function nearestGuide(start: number, size: number, length: number, lines: readonly number[]) {
  const centred = nearest([start + size / 2], [length / 2], SNAP_DISTANCE_PX)
  return centred.way === null ? nearest(marksOf(start, size), lines, SNAP_DISTANCE_PX) : centred
}

export function snapToCanvasGuides(box: Rect, canvas: Omit<Rect, 'x' | 'y'>, settings: SnapSettings) {
  const { width, height } = canvas
  const across = nearestGuide(box.x, box.width, width, linesAlong('vertical', width, settings))
  const down = nearestGuide(box.y, box.height, height, linesAlong('horizontal', height, settings))
  const lines: SnapLine[] = [
    ...across.met.slice(0, 1).map((x) => ({ x1: x, x2: x, y1: 0, y2: height })),
    ...down.met.slice(0, 1).map((y) => ({ x1: 0, x2: width, y1: y, y2: y })),
  ]
  return { x: across.way ?? 0, y: down.way ?? 0, lines }
}

/** Moves a box onto the edges and middles of other boxes. */
export function snapToClipRects(box: Rect, others: readonly Rect[], threshold = CLIP_SNAP_THRESHOLD_PX) {
  const along = (start: 'x' | 'y', size: 'width' | 'height') =>
    nearest(
      marksOf(box[start], box[size]),
      others.flatMap((other) => marksOf(other[start], other[size])),
      threshold,
    )
  const [across, down] = [along('x', 'width'), along('y', 'height')]
  const [dx, dy] = [across.way ?? 0, down.way ?? 0]
  const moved = { ...box, x: box.x + dx, y: box.y + dy }
  const span = (start: 'x' | 'y', size: 'width' | 'height', touching: readonly Rect[]) => {
    const all = [moved, ...touching]
    return [
      Math.min(...all.map((rect) => rect[start])),
      Math.max(...all.map((rect) => rect[start] + rect[size])),
    ]
  }
  const on = (line: number, start: 'x' | 'y', size: 'width' | 'height') =>
    others.filter((other) => marksOf(other[start], other[size]).some((mark) => Math.abs(mark - line) < 0.5))
  const lines: SnapLine[] = [
    ...[...new Set(across.met)].map((x) => {
      const [y1, y2] = span('y', 'height', on(x, 'x', 'width'))
      return { x1: x, x2: x, y1: y1!, y2: y2!, isOfClip: true }
    }),
    ...[...new Set(down.met)].map((y) => {
      const [x1, x2] = span('x', 'width', on(y, 'y', 'height'))
      return { x1: x1!, x2: x2!, y1: y, y2: y, isOfClip: true }
    }),
  ]
  return { x: dx, y: dy, lines }
}
