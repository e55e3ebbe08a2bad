/*
 * Turns keyframe curves into positions on a canvas and back, and finds which marks lie at a point
 * or inside a frame. `rangeOf` picks the span of values or speeds, and `plotOf` binds it with a
 * size and a duration into a `Plot`. The hit tests measure through that plot, so they match what
 * is seen only if the same plot was used for drawing. Nothing here keeps state.
 */
import { clamp, extentOf } from '@/common/basics'
import { bezierPointsOf } from '@/common/easing'
import { isInClip, type Point } from '@/common/project'
import { multiples, roundStep } from '../drawing/lines'
import { type KeyframeLists, type KeyframeRef, numberOf, speedAt } from './curves'

export const GRAPH_CANVAS_WIDTH = 600
export const GRAPH_CANVAS_HEIGHT = 200
export const GRAPH_MARGINS = { top: 20, right: 20, bottom: 30, left: 50 }

export type GraphMode = 'value' | 'speed'

interface Range {
  min: number
  max: number
}

const SPEED_SAMPLES = 100

export function rangeOf(
  curves: KeyframeLists,
  visible: readonly string[],
  mode: GraphMode,
  duration: number,
): Range {
  const lists = visible.filter((property) => curves[property])
  if (mode === 'speed') {
    // Reads 101 evenly spaced times; a property with a single keyframe has no speed to show and is
    // skipped. A peak of 0 counts as 100, so the axis then ends at 115 and keeps a height.
    let peak = 0
    for (const property of lists.filter((name) => curves[name]!.length > 1))
      for (let i = 0; i <= SPEED_SAMPLES; i++)
        peak = Math.max(peak, speedAt(curves, property, (i / SPEED_SAMPLES) * duration, duration))
    return { min: 0, max: (peak || 100) * 1.15 }
  }
  const values = lists.flatMap((property) => curves[property]!.map(({ value }) => numberOf(value)))
  const [least, most] = values.length ? extentOf(values) : [0, 100]
  // At least 10 on each side, so a flat curve leaves a span to divide by: values all at 50 give 40
  // to 60, while 0 to 300 gives -30 to 330.
  const margin = Math.max((most - least) * 0.1, 10)
  return { min: least - margin, max: most + margin }
}

export type Plot = ReturnType<typeof plotOf>

/**
 * Both `duration` and the width of the range are divisors here, so neither may be zero.
 */
export function plotOf(size: { width: number; height: number }, duration: number, range: Range) {
  const inner = {
    width: size.width - GRAPH_MARGINS.left - GRAPH_MARGINS.right,
    height: size.height - GRAPH_MARGINS.top - GRAPH_MARGINS.bottom,
  }
  const bottom = GRAPH_MARGINS.top + inner.height
  const span = range.max - range.min
  return {
    ...size,
    duration,
    range,
    xOf: (time: number) => GRAPH_MARGINS.left + (time / duration) * inner.width,
    // Pixels grow downwards and values upwards, hence the subtraction. At 600 × 200 `bottom` is
    // 170 and the inner height 150: the least value lands on 170, the greatest on 20.
    yOf: (value: number) => bottom - ((value - range.min) / span) * inner.height,
    /** Within the clip. */
    timeAt: (x: number) => clamp(((x - GRAPH_MARGINS.left) / inner.width) * duration, 0, duration),
    valueAt: (y: number) => range.min + ((bottom - y) / inner.height) * span,
  }
}

export const timeLines = (duration: number) =>
  multiples(0, duration, duration <= 5 ? 0.5 : duration <= 10 ? 1 : duration <= 60 ? 2 : duration / 20)

/** Steps are round numbers; a value of thousands has as few lines as one of a hundred, a slow move as many. */
export function valueLines({ min, max }: Range): number[] {
  const span = max - min
  // A span of 120 takes steps of 25. Below two steps or above twelve, as with spans of 15 or 2000,
  // `roundStep` chooses instead.
  const step = span <= 50 ? 10 : span <= 200 ? 25 : span <= 500 ? 50 : 100
  return multiples(min, max, span < 2 * step || span > 12 * step ? roundStep(span, 6) : step)
}

export function speedUnit(property: string | null): string {
  if (!property) return '/s'
  if (/rotation|skew/.test(property)) return '°/s'
  return /opacity|scale/i.test(property) ? '%/s' : 'px/s'
}

export interface Handle extends KeyframeRef {
  side: 'out' | 'in'
  time: number
  value: number
  /** The keyframe that it belongs to. */
  end: { time: number; value: number }
}

/** The handles of all Bézier segments of a property. */
export function handlesOf(curves: KeyframeLists, property: string): Handle[] {
  const list = curves[property] ?? []
  // The last keyframe begins no segment. Both handles carry the index of the keyframe that begins
  // theirs, whose easing holds the curve, though the `in` handle's `end` is the next one. Between
  // 1 s and 3 s, an x of 0.4 lies at 1.8 s.
  return list.slice(0, -1).flatMap((keyframe, index) => {
    const points = keyframe.easing === 'bezier' ? bezierPointsOf(keyframe) : undefined
    if (!points) return []
    const ends = [keyframe, list[index + 1]!].map(({ time, value }) => ({ time, value: numberOf(value) }))
    const [from, to] = ends as [Handle['end'], Handle['end']]
    const at = (x: number, y: number) => ({
      time: from.time + (to.time - from.time) * x,
      value: from.value + (to.value - from.value) * y,
    })
    return [
      { property, index, side: 'out', ...at(points[0], points[1]), end: from },
      { property, index, side: 'in', ...at(points[2], points[3]), end: to },
    ] satisfies Handle[]
  })
}

const KEYFRAME_REACH = 10
const HANDLE_REACH = 8

const isNear = (plot: Plot, at: Point, { time, value }: { time: number; value: unknown }, reach: number) =>
  isInClip(plot, { time }) && Math.hypot(plot.xOf(time) - at.x, plot.yOf(numberOf(value)) - at.y) < reach

export const handleAt = (plot: Plot, curves: KeyframeLists, property: string, at: Point) =>
  handlesOf(curves, property).find((handle) => isNear(plot, at, handle, HANDLE_REACH))

export function keyframeAt(
  plot: Plot,
  curves: KeyframeLists,
  visible: readonly string[],
  at: Point,
): KeyframeRef | undefined {
  // Where marks of several properties overlap, the last visible property wins; within one, the
  // first keyframe in reach, not the nearest.
  for (const property of visible.toReversed()) {
    const index = (curves[property] ?? []).findIndex((keyframe) => isNear(plot, at, keyframe, KEYFRAME_REACH))
    if (index >= 0) return { property, index }
  }
  return undefined
}

/** The keyframes whose marks lie inside of a drawn frame. */
export function keyframesWithin(
  plot: Plot,
  curves: KeyframeLists,
  visible: readonly string[],
  from: Point,
  to: Point,
): KeyframeRef[] {
  // The frame can be drawn in any direction, so the corners are put in order first; marks on its
  // edge count.
  const isBetween = (value: number, a: number, b: number) =>
    value >= Math.min(a, b) && value <= Math.max(a, b)
  return visible.flatMap((property) =>
    (curves[property] ?? []).flatMap(({ time, value }, index) =>
      isInClip(plot, { time }) &&
      isBetween(plot.xOf(time), from.x, to.x) &&
      isBetween(plot.yOf(numberOf(value)), from.y, to.y)
        ? [{ property, index }]
        : [],
    ),
  )
}
