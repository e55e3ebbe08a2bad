/*
 * Draws a speed curve as SVG and lets its points be added, dragged, removed and stepped by keys.
 * Pointer places become a time and a rate in `placeOf`, and the new list of points leaves through
 * `report`; the curve, window and selection belong to the parent and come back as props. A drag or
 * pan lives in refs from `press` until the release, with `move` reading them in between. `latest`
 * bridges the time until new props arrive, for the drag as well as for the wheel listener.
 */
import { type PointerEvent, type SVGProps, useEffect, useRef, useState } from 'react'
import { clamp } from '@/common/basics'
import type { SpeedCurve, SpeedPoint } from '@/common/project'
import { clampSpeedRate, formatSpeedRate, speedCurveValueAt } from '@/common/speed'
import { endingAll } from '@/common/store'
import { focusPoint, useHeldStep } from '@/ui/editor/kit'
import { alone, listen, wheelZoom, whenResized } from '@/ui/shell/kit'
import {
  type CurveWindow,
  curveHeightToRate,
  movedWindow,
  niceTickStep,
  rateToCurveHeight,
  zoomedWindow,
} from './scale'

/**
 * Room for the rate labels on the left, the reading above the plot and the time labels below it.
 */
const MARGIN = { left: 42, right: 10, top: 18, bottom: 22 }
const HEIGHT = 280
const PLOT_HEIGHT = HEIGHT - MARGIN.top - MARGIN.bottom
const POINT_RADIUS = 7
/**
 * The invisible circle that takes the pointer is twice as wide as the one drawn, so a point is
 * easier to catch.
 */
const HIT_RADIUS = 14
/**
 * Pieces of the drawn line across the visible window, not the whole clip, so zooming in shows
 * finer detail.
 */
const SAMPLES = 120
const ZOOM = 1.4
const MIDDLE_BUTTON = 1
/** Closer than this points of a curve can't be dragged to each other. */
const GAP = 0.01

/**
 * A rate without a label gets only a faint line; text at each of them would crowd the middle of
 * the scale.
 */
const RATE_LINES: readonly [rate: number, label?: 'major' | 'minor'][] = [
  [0.1, 'major'],
  [0.25, 'minor'],
  [0.5, 'major'],
  [0.75],
  [1, 'major'],
  [1.25],
  [1.5],
  [1.75],
  [2, 'major'],
  [5, 'minor'],
  [10, 'major'],
]

/**
 * SVG counts downwards, hence the 1 minus. Rate 1 has the height 0.383, which puts it at 18 +
 * 0.617 * 240 = 166.
 */
const yOf = (rate: number) => MARGIN.top + (1 - rateToCurveHeight(rate)) * PLOT_HEIGHT

/**
 * The first and last point hold the ends of the curve: they can't be removed, and a drag changes
 * only their rate.
 */
const isInnerPoint = ({ points }: SpeedCurve, index: number) => index > 0 && index < points.length - 1

function ticksOf({ t0, t1 }: CurveWindow, length: number, width: number) {
  // Written as a negation so that NaN, too, falls back to percent.
  if (!(length > 0)) return [0, 0.25, 0.5, 0.75, 1].map((t) => ({ t, label: `${t * 100}%` }))
  // Aims at one label per 58 pixels, but at least two parts. A plot 248 wide has room for 4; over
  // 10 seconds that asks for 2.5, rounded up to a step of 5.
  const step = niceTickStep(((t1 - t0) * length) / Math.max(2, Math.floor(width / 58)))
  const decimals = step >= 10 ? 0 : step >= 0.1 ? 1 : 2
  // Ticks are counted in whole steps from time 0, so they stay at round seconds while the window
  // moves. The small tolerance saves a tick lying right on an edge from being lost to rounding.
  const first = Math.ceil((t0 * length) / step - 1e-6)
  const last = Math.floor((t1 * length) / step + 1e-6)
  return Array.from({ length: last - first + 1 }, (_, i) => {
    const seconds = (first + i) * step
    return { t: seconds / length, label: `${seconds.toFixed(decimals)}s` }
  })
}

interface SpeedGraphProps {
  curve: SpeedCurve
  /** Seconds of source; 0 while unknown. */
  length: number
  view: CurveWindow
  onView: (view: CurveWindow) => void
  selected: number | null
  onSelect: (index: number | null) => void
  onChange: (points: SpeedPoint[]) => void
}

/** The speed over the clip: a press adds a point, a drag moves it, a right click takes it away. */
export function SpeedGraph({ curve, length, view, onView, selected, onSelect, onChange }: SpeedGraphProps) {
  const hold = useHeldStep()
  const graph = useRef<SVGSVGElement>(null)
  const [width, setWidth] = useState(300)
  const [cursor, setCursor] = useState<number | null>(null)
  // The index of the point being dragged, and below it where a pan began. As refs they are there
  // for the next move without waiting for a render.
  const dragged = useRef<number | null>(null)
  const panned = useRef<{ x: number; view: CurveWindow } | null>(null)
  // Drags are faster than the project answers.
  const latest = useRef({ points: curve.points, view, width })
  // During a drag the points last reported are kept, because the props may still hold older ones
  // and would throw the point back. Otherwise the props are followed, as are window and width at
  // all times.
  latest.current = {
    points: dragged.current === null ? curve.points : latest.current.points,
    view,
    width,
  }
  // Never 0, since pointer places are divided by it.
  const plotWidth = Math.max(1, width - MARGIN.left - MARGIN.right)
  const xOf = (t: number) => MARGIN.left + ((t - view.t0) / (view.t1 - view.t0)) * plotWidth

  useEffect(() => {
    const element = graph.current!
    const unwatch = whenResized(element, () => setWidth(element.clientWidth || 300))
    const onWheel = (event: WheelEvent) => {
      // The listener outlives many renders, so it takes window and width from the ref; the values
      // of the render that attached it would be stale.
      const { view: now, width: whole } = latest.current
      const room = Math.max(1, whole - MARGIN.left - MARGIN.right)
      // With Ctrl or Cmd the wheel zooms around the time under the pointer; with Shift it moves
      // the window. Some browsers turn a Shift wheel into a sideways one, hence the look at
      // `deltaX` first.
      if (event.ctrlKey || event.metaKey) {
        const anchor = (event.clientX - element.getBoundingClientRect().left - MARGIN.left) / room
        onView(zoomedWindow(now, 1 / wheelZoom(event.deltaY, ZOOM), anchor))
      } else if (event.shiftKey)
        onView(movedWindow(now, ((event.deltaX || event.deltaY) / room) * (now.t1 - now.t0)))
      else return
      // Reached only when the wheel was used here, so a plain wheel still scrolls the panel. It
      // needs the listener to be non-passive.
      event.preventDefault()
    }
    return endingAll(unwatch, listen(element, { wheel: onWheel }, { passive: false }))
  }, [onView])

  const placeOf = (event: PointerEvent): SpeedPoint => {
    const box = graph.current!.getBoundingClientRect()
    // Limited to the plot, so a drag that leaves it sticks to the edge. Halfway across a window of
    // 0.5 to 1, the time is 0.75.
    const u = clamp((event.clientX - box.left - MARGIN.left) / plotWidth, 0, 1)
    const h = clamp(1 - (event.clientY - box.top - MARGIN.top) / PLOT_HEIGHT, 0, 1)
    const v = Number(clampSpeedRate(curveHeightToRate(h)).toFixed(2))
    return { t: clamp(view.t0 + u * (view.t1 - view.t0), 0, 1), v }
  }
  // Notes the points before passing them on, so that a move arriving before the next render builds
  // on them.
  const report = (points: SpeedPoint[]) => {
    latest.current.points = points
    onChange(points)
  }
  const isInPlot = ({ clientX, clientY }: PointerEvent) => {
    const box = graph.current!.getBoundingClientRect()
    const [x, y] = [clientX - box.left, clientY - box.top]
    return x >= MARGIN.left && x <= MARGIN.left + plotWidth && y >= MARGIN.top && y <= HEIGHT - MARGIN.bottom
  }
  const press = (event: PointerEvent, index: number | null) => {
    // Points lie inside the graph, whose own handler would otherwise add a new point under the
    // pressed one.
    event.stopPropagation()
    // The scales beside the curve are only read.
    if (event.button === 0 && index === null && !isInPlot(event)) return
    const release = () => {
      dragged.current = null
      panned.current = null
    }
    hold(event, () => {}, release, graph.current!)
    // The window at the press is kept along with the place, as a pan is measured from there.
    if (event.button === MIDDLE_BUTTON) panned.current = { x: event.clientX, view }
    if (event.button !== 0) return
    if (index === null) {
      const added = placeOf(event)
      // Sorts a copy by time. The new point is then found again as the same object, which works
      // even if another has equal values.
      const points = [...curve.points, added].toSorted((a, b) => a.t - b.t)
      index = points.indexOf(added)
      report(points)
    }
    // From here a new point and an old one are treated alike, so a press that adds one can go
    // straight on as a drag.
    dragged.current = index
    onSelect(index)
    focusPoint(graph.current!, index)
  }
  const move = (event: PointerEvent) => {
    const at = placeOf(event)
    setCursor(panned.current ? null : at.t)
    if (panned.current) {
      const { x, view: from } = panned.current
      // The curve follows the hand, so the window moves the other way: 100 pixels to the right on
      // a plot of 400 turn 0.4 to 0.9 into 0.275 to 0.775.
      onView(movedWindow(from, ((x - event.clientX) / plotWidth) * (from.t1 - from.t0)))
    }
    const index = dragged.current
    if (index === null) return
    const { points } = latest.current
    const [before, after] = [points[index - 1], points[index + 1]]
    const first = (before?.t ?? 0) + GAP
    // An end keeps its time. An inner point stops 0.01 short of its neighbours: between 0.2 and
    // 0.5, a pointer at 0.6 gives 0.49. The inner `Math.max` keeps the upper limit from falling
    // below the lower when the neighbours are too close.
    const t = before && after ? clamp(at.t, first, Math.max(first, after.t - GAP)) : points[index]!.t
    report(points.with(index, { t, v: at.v }))
  }
  const remove = (index: number) => {
    // Right click, the delete keys and the small cross all end here, so this one check protects
    // the ends.
    if (!isInnerPoint(curve, index)) return
    // The index would pass to the following point once this one is gone.
    onSelect(null)
    report(curve.points.toSpliced(index, 1))
    focusPoint(graph.current!, null)
  }

  const line = Array.from({ length: SAMPLES + 1 }, (_, i) => {
    const t = view.t0 + (i / SAMPLES) * (view.t1 - view.t0)
    return `${xOf(t).toFixed(1)},${yOf(speedCurveValueAt(curve, t)).toFixed(1)}`
  })
  const bottom = HEIGHT - MARGIN.bottom
  const right = MARGIN.left + plotWidth
  const levelLine = (rate: number, look: SVGProps<SVGLineElement>) => (
    <line x1={MARGIN.left} x2={right} y1={yOf(rate)} y2={yOf(rate)} {...look} />
  )
  const uprightLine = (t: number, look: SVGProps<SVGLineElement>) => (
    <line x1={xOf(t)} x2={xOf(t)} y1={MARGIN.top} y2={bottom} {...look} />
  )
  // Kept 30 pixels inside the plot's sides, so the centred text isn't cut off near the ends.
  const speedLabel = ({ t, v }: SpeedPoint, className: string) => (
    <text x={clamp(xOf(t), MARGIN.left + 30, right - 30)} y={12} textAnchor="middle" className={className}>
      {formatSpeedRate(v)}
      {length > 0 && `  ${(t * length).toFixed(2)}s`}
    </text>
  )
  // While a point is dragged, its own values take the place of the reading under the cursor.
  const reading = dragged.current !== null ? curve.points[dragged.current] : null
  return (
    <svg
      ref={graph}
      role="application"
      aria-label="Geschwindigkeitskurve"
      data-owns-keys="Delete Backspace Escape"
      tabIndex={-1}
      height={HEIGHT}
      onPointerDown={(event) => press(event, null)}
      onPointerMove={move}
      onPointerLeave={() => setCursor(null)}
      className="w-full cursor-crosshair touch-none select-none rounded-md bg-surface text-[10px] outline-none"
    >
      {RATE_LINES.map(([rate, label]) => (
        <g key={rate}>
          {levelLine(rate, { className: label === 'major' ? 'stroke-text/15' : 'stroke-text/7' })}
          {label && (
            <text x={MARGIN.left - 12} y={yOf(rate) + 3} textAnchor="end" className="fill-muted">
              {rate}x
            </text>
          )}
        </g>
      ))}
      {ticksOf(view, length, plotWidth).map(({ t, label }) => (
        <g key={t}>
          {uprightLine(t, { className: 'stroke-text/10' })}
          <text
            x={clamp(xOf(t), MARGIN.left + 8, right - 8)}
            y={HEIGHT - 8}
            textAnchor="middle"
            className="fill-muted"
          >
            {label}
          </text>
        </g>
      ))}
      {levelLine(1, { className: 'stroke-accent/30', strokeDasharray: '4 4' })}
      <polygon
        points={`${MARGIN.left},${bottom} ${line.join(' ')} ${right},${bottom}`}
        className="fill-accent/10"
      />
      <polyline points={line.join(' ')} className="fill-none stroke-accent" strokeWidth={2} />
      {cursor !== null && !reading && cursor >= view.t0 && cursor <= view.t1 && (
        <g className="pointer-events-none">
          {uprightLine(cursor, { className: 'stroke-text/40', strokeDasharray: '2 2' })}
          {speedLabel({ t: cursor, v: speedCurveValueAt(curve, cursor) }, 'fill-text')}
        </g>
      )}
      {reading && speedLabel(reading, 'fill-accent font-bold')}
      {curve.points.map(({ t, v }, index) => {
        // The margin keeps a point on the very edge of the window visible in spite of rounding.
        if (t < view.t0 - 0.001 || t > view.t1 + 0.001) return null
        const place = { cx: xOf(t), cy: yOf(v) }
        return (
          <g key={index} className="group/point">
            <circle
              {...place}
              r={POINT_RADIUS}
              className={`pointer-events-none stroke-text ${index === selected ? 'fill-text' : 'fill-accent'}`}
              strokeWidth={2}
            />
            <circle
              {...place}
              r={HIT_RADIUS}
              role="slider"
              data-point={index}
              tabIndex={0}
              aria-label={`Kontrollpunkt ${index + 1}`}
              aria-valuenow={v}
              aria-valuetext={formatSpeedRate(v)}
              className="cursor-grab fill-transparent outline-none focus-visible:stroke-accent"
              onFocus={() => onSelect(index)}
              onPointerDown={(event) => press(event, index)}
              onContextMenu={(event) => {
                // Keeps the browser's menu from opening over the graph.
                event.preventDefault()
                remove(index)
              }}
              onKeyDown={(event) => {
                // Arrows change the rate by 0.1 within the limits; rounding to two decimals stops
                // fractions from piling up over many steps.
                const up = event.key === 'ArrowUp' ? 0.1 : event.key === 'ArrowDown' ? -0.1 : 0
                if (event.key === 'Delete' || event.key === 'Backspace') remove(index)
                else if (event.key === 'Escape') onSelect(null)
                else if (up)
                  report(curve.points.with(index, { t, v: Number(clampSpeedRate(v + up).toFixed(2)) }))
                else return
                // Only for keys handled above, so Tab still moves on to the next point.
                event.preventDefault()
              }}
            />
            {isInnerPoint(curve, index) && (
              <text
                x={place.cx + POINT_RADIUS + 3}
                y={place.cy - POINT_RADIUS}
                className="cursor-pointer fill-text text-[13px] opacity-0 group-hover/point:opacity-100"
                onPointerDown={alone((event) => {
                  if (event.button === 0) remove(index)
                })}
              >
                <title>Punkt entfernen</title>×
              </text>
            )}
          </g>
        )
      })}
    </svg>
  )
}
