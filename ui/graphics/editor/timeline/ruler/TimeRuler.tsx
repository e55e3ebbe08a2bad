/*
 * Draws the time scale above the lanes and moves the time by pointer or keyboard. Positions go
 * through `xOfTicks` and `ticksOfX` with the same `view`, so marks, work area and playhead agree.
 * The current time lives in the view store and is read there when needed, not taken as a prop; a
 * new time leaves through `onSeek`.
 */
import { type KeyboardEvent, memo, type PointerEvent, useEffect, useMemo, useRef } from 'react'
import type { FrameRate } from '@/common/graphics'
import { frameToTicks, ticksToFrame } from '@/common/time'
import { consume, cx } from '@/ui/shell/kit'
import { formatGraphicTimecode } from '../../editing'
import { graphicViewStore } from '../../view'
import { timeRulerTicks } from '../axis/rulerTicks'
import { type TimeView, ticksOfX, xOfTicks } from '../axis/timeView'
import { TimeOverlay } from './TimeOverlay'

interface TimeRulerProps {
  fps: FrameRate
  duration: number
  view: TimeView
  laneWidth: number
  /** What plays and becomes a film; shown when it isn't everything. */
  workArea: readonly [number, number]
  onSeek: (ticks: number) => void
}

export const TimeRuler = memo(function TimeRuler(props: TimeRulerProps) {
  const { fps, duration, view, laneWidth, workArea, onSeek } = props
  const [start, end] = workArea
  const ruler = useRef<HTMLDivElement>(null)
  // A screen reader hears the time, which changes without rendering.
  useEffect(() => {
    const slider = ruler.current!
    const tell = () => {
      slider.ariaValueText = formatGraphicTimecode(graphicViewStore.get().time, fps)
    }
    // Called once by hand, since a subscription alone would leave the text empty until the next
    // change. A new frame rate subscribes anew, as `tell` formats with `fps`.
    tell()
    return graphicViewStore.subscribe(tell)
  }, [fps])
  const ticks = useMemo(
    () => timeRulerTicks([Math.max(0, ticksOfX(0, view)), ticksOfX(laneWidth, view)], view.pxPerSecond, fps),
    [view, laneWidth, fps],
  )
  // `currentTarget` is the ruler even when a mark or label inside it was hit, so x is measured
  // from the ruler's own edge. The result isn't limited here.
  const seek = ({ clientX, currentTarget }: PointerEvent<HTMLElement>) =>
    onSeek(ticksOfX(clientX - currentTarget.getBoundingClientRect().left, view))
  // Steps count from the current frame: at frame 4, Shift and left would give -6 and stop at 0. To
  // the right no limit is set here.
  const key = (event: KeyboardEvent) => {
    const frame = ticksToFrame(graphicViewStore.get().time, fps)
    const step = event.shiftKey ? 10 : 1
    const next = {
      ArrowLeft: frameToTicks(Math.max(0, frame - step), fps),
      ArrowRight: frameToTicks(frame + step, fps),
      Home: 0,
      End: duration,
    }[event.key]
    // Compared with undefined because Home gives 0, which is a valid time. Other keys go on
    // untouched.
    if (next === undefined) return
    consume(event)
    onSeek(next)
  }
  return (
    <div
      ref={ruler}
      role="slider"
      tabIndex={0}
      aria-label="Zeitlineal"
      aria-valuemin={0}
      aria-valuemax={ticksToFrame(duration, fps)}
      aria-valuenow={0}
      onPointerDown={(event) => {
        if (event.button !== 0) return
        // With the capture, a drag goes on outside the ruler, and its presence tells a drag from
        // mere hovering in the move handler.
        event.currentTarget.setPointerCapture(event.pointerId)
        seek(event)
      }}
      onPointerMove={(event) => {
        if (event.currentTarget.hasPointerCapture(event.pointerId)) seek(event)
      }}
      onKeyDown={key}
      className="relative h-full shrink-0 cursor-ew-resize touch-none select-none overflow-hidden -outline-offset-2"
      style={{ width: laneWidth }}
    >
      {ticks.map(({ t, major, label }) => (
        <span
          key={t}
          className={cx('absolute bottom-0 w-px bg-text/30', major ? 'h-2.5' : 'h-1.5')}
          style={{ left: xOfTicks(t, view) }}
        >
          {label && (
            <span className="absolute bottom-2.5 left-0.5 whitespace-nowrap text-[9px] text-muted tabular-nums">
              {label}
            </span>
          )}
        </span>
      ))}
      {(start > 0 || end < duration) && (
        <span
          title="Arbeitsbereich"
          data-work-area=""
          className="absolute top-0 h-1 rounded-full bg-accent/70"
          style={{ left: xOfTicks(start, view), width: xOfTicks(end, view) - xOfTicks(start, view) }}
        />
      )}
      <TimeOverlay view={view} duration={duration} width={laneWidth} hasTab />
    </div>
  )
})
