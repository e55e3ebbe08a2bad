/*
 * Draws the grid and the curves of the graph as SVG for the current view. Both turn the edges of
 * the area into times and values first, so that work is spent on the visible part, and then map
 * the results back to pixels. A change of view therefore samples the curves anew.
 */
import { useMemo } from 'react'
import type { Size } from '@/common/geometry'
import type { FrameRate } from '@/common/graphics'
import { GridLines, multiples, roundStep } from '@/ui/editor/curves'
import { timeRulerTicks } from '../../timeline'
import { CURVE_COLOURS, colourOf } from '../model/colours'
import type { GraphEntry } from '../model/entries'
import { type GraphView, timeAt, valueAt, xOf, yOf } from '../model/plane'
import { type GraphPoint, speedCurve, valueCurves } from '../model/sampling'

interface GraphCurvesProps {
  entries: readonly GraphEntry[]
  view: GraphView
  size: Size
}

/** Times need more room than on a ruler, which has small marks between its labels. */
const TIME_ROOM = 1.5
/**
 * The height divided by this is the number of steps asked for, such as 10 for 360 pixels.
 */
const VALUE_ROOM = 36

export function GraphGrid({ view, size, fps }: Omit<GraphCurvesProps, 'entries'> & { fps: FrameRate }) {
  const { width, height } = size
  // The ruler is told of a smaller zoom than the real one, 100 instead of 150 pixels per second,
  // and so spaces its marks for narrower seconds. Marks start at time zero even if the view begins
  // before it, and the ones that are not major are dropped.
  const times = useMemo(
    () =>
      timeRulerTicks(
        [Math.max(0, timeAt(0, view)), timeAt(width, view)],
        view.zoom[0] / TIME_ROOM,
        fps,
      ).filter(({ major }) => major),
    [view, width, fps],
  )
  // The bottom edge has the lowest value, as pixels grow downwards.
  const [low, high] = [valueAt(height, view), valueAt(0, view)]
  const step = roundStep(high - low, height / VALUE_ROOM)
  // As many decimals as the step's first digit needs: a step of 0.02 gives 2, a step of 50 gives
  // none.
  const decimals = Math.max(0, -Math.floor(Math.log10(step)))
  return (
    <GridLines
      isInside
      left={0}
      right={width}
      top={0}
      bottom={height}
      times={times.map(({ t, label }) => ({ at: xOf(t, view), label: label! }))}
      values={multiples(low, high, step).map((value) => ({
        at: yOf(value, view),
        label: value.toFixed(Math.min(decimals, 6)),
      }))}
    />
  )
}

const pointsOf = (line: readonly GraphPoint[], view: GraphView) =>
  line.map(([t, value]) => `${xOf(t, view).toFixed(1)},${yOf(value, view).toFixed(1)}`).join(' ')

export function GraphCurves({ entries, view, size }: GraphCurvesProps) {
  const { width } = size
  // A speed graph has one line for each entry, whereas a value graph has one for each number of
  // the value, so the key there needs the dimension too.
  const lines = useMemo(() => {
    const span = [timeAt(0, view), timeAt(width, view)] as const
    // One sample for every two pixels, so 400 for a width of 800, and no fewer than 16 in a narrow
    // area.
    const samples = Math.max(16, Math.ceil(width / 2))
    return entries.flatMap(({ id, prop }) =>
      view.mode === 'speed'
        ? { key: id, colour: CURVE_COLOURS[0], points: pointsOf(speedCurve(prop, span, samples), view) }
        : valueCurves(prop, span, samples).map((line, dim) => ({
            key: `${id}|${dim}`,
            colour: colourOf(dim),
            points: pointsOf(line, view),
          })),
    )
  }, [entries, view, width])
  return (
    <g className="pointer-events-none fill-none" strokeWidth={1.5}>
      {lines.map(({ key, colour, points }) => (
        <polyline key={key} data-curve={key} points={points} stroke={colour} />
      ))}
    </g>
  )
}
