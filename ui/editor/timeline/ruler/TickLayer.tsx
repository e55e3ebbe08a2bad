/*
 * Draws the tick strokes and time labels for the visible window. The zoom picks the steps, the
 * window's edges are turned from pixels into seconds, and the multiples of each step between them
 * become one SVG path per tick size, plus a label for each major tick.
 */
import { memo } from 'react'
import type { ViewWindow } from '../geometry'
import { tickLabel, tickSteps, ticksBetween } from './ticks'

function Layer({ pxPerSec, view, mode }: { pxPerSec: number; view: ViewWindow; mode: string }) {
  const { major, minor } = tickSteps(pxPerSec)
  const from = view.left / pxPerSec
  const to = view.right / pxPerSec
  const strokes = (times: number[], height: number) =>
    times.map((time) => `M${Math.round(time * pxPerSec) + 0.5} 28v-${height}`).join('')
  const majors = ticksBetween(from, to, major)
  const perMajor = Math.round(major / minor)
  // Leaves out minor ticks that fall on a major one. At 50 pixels per second the steps are 2 and
  // 0.5, so perMajor is 4: 1.5 has index 3 and stays, 2 has index 4 and goes.
  const minors = ticksBetween(from, to, minor).filter((time) => Math.round(time / minor) % perMajor !== 0)
  return (
    <>
      <svg aria-hidden="true" className="pointer-events-none absolute inset-0 size-full overflow-visible">
        <path d={strokes(minors, 6)} className="stroke-text/15" />
        <path d={strokes(majors, 12)} className="stroke-text/35" />
      </svg>
      {majors.map((time) => (
        <span
          key={time}
          style={{ left: Math.round(time * pxPerSec) + (time === 0 ? 3 : 0) }}
          className={`pointer-events-none absolute top-0.5 font-mono text-[11px] leading-3 text-muted ${time === 0 ? '' : '-translate-x-1/2'}`}
        >
          {tickLabel(time, mode)}
        </span>
      ))}
    </>
  )
}

/** Built anew only with another zoom, stretch or display mode. */
export const TickLayer = memo(Layer)
