/*
 * Maps ticks and values to pixels of the graph and back, and works out the zoom and pan that frame
 * a set of curves. Zoom is pixels per second and pixels per unit of value; pan is the pixel where
 * time zero and value zero stand. Fitting takes its bounds from the same sampled curves that get
 * drawn, and the speed of a key comes from the easing of the segment beside it.
 */
import { clamp, extentOf } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { resolvedKeys } from '@/common/graphics'
import { TICKS_PER_SECOND } from '@/common/time'
import type { GraphicViewState } from '../../view'
import { type GraphEntry, partOf } from './entries'
import { easeOf, type GraphMode } from './handles'
import { speedCurve, valueCurves } from './sampling'

export type GraphView = GraphicViewState['graph']

/**
 * With a pan of 32 and a zoom of 100, half a second lands at 32 + 0.5 * 100 = 82, and `timeAt(82)`
 * gives half a second back. Values are subtracted because pixels grow downwards.
 */
export const xOf = (t: number, { zoom, pan }: GraphView) => pan[0] + (t / TICKS_PER_SECOND) * zoom[0]
export const yOf = (value: number, { zoom, pan }: GraphView) => pan[1] - value * zoom[1]
export const timeAt = (x: number, { zoom, pan }: GraphView) => ((x - pan[0]) / zoom[0]) * TICKS_PER_SECOND
export const valueAt = (y: number, { zoom, pan }: GraphView) => (pan[1] - y) / zoom[1]

const MARGIN = 32
const SAMPLES = 200
/** A graph of one moment or one value still needs some width and height. */
const LEAST_SECONDS = 0.5
const LEAST_SPAN = 1e-3

/**
 * Both lower limits are above zero because `timeAt` and `valueAt` divide by the zoom.
 */
const LIMITS: Record<'x' | 'y', [least: number, most: number]> = { x: [0.5, 100_000], y: [1e-6, 1e6] }

function boundsOf(entries: readonly GraphEntry[], mode: GraphMode) {
  const times = entries.flatMap(({ prop }) => resolvedKeys(prop).map(({ t }) => t))
  const span = extentOf(times)
  // Curves are sampled since a bent one can swing past the values of its keys. With all keys at
  // one moment `valueCurves` yields no line, so the first key's own numbers are taken.
  const values = entries.flatMap(({ prop }) =>
    mode === 'speed'
      ? speedCurve(prop, span, SAMPLES).map(([, speed]) => speed)
      : span[0] < span[1]
        ? valueCurves(prop, span, SAMPLES).flatMap((line) => line.map(([, value]) => value))
        : [prop.keys[0]!.v].flatMap((v) => (Array.isArray(v) ? v : [partOf(v, 0)])),
  )
  const [low, high] = extentOf(values)
  return { span, low, high }
}

/** Shows all curves of the entries, with some room around them. */
export function fitView(entries: readonly GraphEntry[], mode: GraphMode, { width, height }: Size): GraphView {
  const { span, low, high } = boundsOf(entries, mode)
  const seconds = Math.max(LEAST_SECONDS, (span[1] - span[0]) / TICKS_PER_SECOND)
  const isFlat = high - low < LEAST_SPAN
  // A flat curve at 50 gets a range of 10, one at 0 gets a range of 1; dividing by the bare
  // difference would blow up the zoom.
  const range = isFlat ? Math.max(1, Math.abs(high) * 0.2) : high - low
  const zoom = [
    clamp(Math.max(1, width - 2 * MARGIN) / seconds, ...LIMITS.x),
    clamp(Math.max(1, height - 2 * MARGIN) / range, ...LIMITS.y),
  ] as const
  // The middle value ends up at half the height and the first key `MARGIN` pixels from the left.
  const middle = (low + high) / 2
  return {
    mode,
    zoom,
    pan: [MARGIN - (span[0] / TICKS_PER_SECOND) * zoom[0], height / 2 + middle * zoom[1]],
  }
}

/** Zooms one axis so that what is under the pointer stays there. */
export function zoomAxis(view: GraphView, axis: 0 | 1, at: number, factor: number): GraphView {
  const old = view.zoom[axis]
  const next = clamp(old * factor, ...(axis === 0 ? LIMITS.x : LIMITS.y))
  // Uses the clamped zoom, so nothing shifts once a limit is reached. Pointer at 300, pan 100,
  // zoom 50 doubled to 100: the pan becomes 300 - 200 * 2 = -100, and the pointer is still over 4.
  const pan = view.pan.with(axis, at - ((at - view.pan[axis]) * next) / old)
  return {
    ...view,
    zoom: view.zoom.with(axis, next) as unknown as GraphView['zoom'],
    pan: pan as unknown as GraphView['pan'],
  }
}

/** Where a key stands in a graph of speeds: as fast as it leaves, or arrives when it is the last. */
export function keySpeed({ prop }: GraphEntry, index: number): number {
  const keys = resolvedKeys(prop)
  const key = keys[index]!
  const next = keys[index + 1]
  const previous = keys[index - 1]
  // A key that holds has no ease and therefore counts as standing still.
  if (next) return easeOf(key, next, 'out')?.speed ?? 0
  return previous ? (easeOf(previous, key, 'in')?.speed ?? 0) : 0
}
