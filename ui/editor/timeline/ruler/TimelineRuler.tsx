/*
 * Stacks the layers of the ruler on one surface: ticks, work area, preview bars, marker pins and
 * the playhead's mark. A press with the main button starts a scrub, and a double click on the
 * primary stage adds a marker at that frame. Zoom and display mode come from the editor state and
 * reach the layers as props. The playhead's mark is moved by a subscription instead, so a new time
 * does not render the ruler again.
 */
import { memo, useEffect, useLayoutEffect, useRef } from 'react'
import { DEFAULT_MARKER_COLOR } from '@/common/markers'
import { timecodeSecond } from '@/common/time'
import { useEditorSelector, usePxPerSec } from '@/ui/editor/state'
import { cx } from '@/ui/shell/kit'
import type { ViewWindow } from '../geometry'
import { WorkAreaBar } from '../lanes/WorkAreaBar'
import { scrub } from '../playheadScrub'
import { useStage } from '../stage'
import { MarkerPins } from './MarkerPins'
import { tickLabel, tickSteps, ticksBetween } from './ticks'

interface TickLayerProps {
  pxPerSec: number
  view: ViewWindow
  mode: string
}

/** Built anew only with another zoom, stretch or display mode. */
const TickLayer = memo(function TickLayer({ pxPerSec, view, mode }: TickLayerProps) {
  const { major, minor } = tickSteps(pxPerSec)
  const from = view.left / pxPerSec
  const to = view.right / pxPerSec
  // Each stroke starts at y 28 and runs upwards. The added 0.5 centers the one pixel wide line on
  // a pixel, where it would otherwise blur over two: a major tick at 2 seconds and 50 pixels per
  // second gives "M100.5 28v-12".
  const strokes = (times: number[], height: number) =>
    times.map((time) => `M${Math.round(time * pxPerSec) + 0.5} 28v-${height}`).join('')
  const majors = ticksBetween(from, to, major)
  const perMajor = Math.round(major / minor)
  // Compares rounded indexes, not remainders of seconds, which fractions could upset. At 100
  // pixels per second the steps are 1 and 0.25, so perMajor is 4: the tick at 0.75 has index 3 and
  // is kept, the one at 1 has index 4 and is left to the majors.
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
})
interface Segment {
  start: number
  end: number
  status?: string
}

const TONES: Record<string, string> = {
  cached: 'bg-success opacity-85',
  rendering: 'bg-warning opacity-80',
}
const PENDING = 'bg-error opacity-30'

const tenths = (seconds: number) => `${seconds.toFixed(1)}s`

/** Which stretches are ready to play without computing. */
function PreviewBars({ pxPerSec }: { pxPerSec: number }) {
  const rendered = useEditorSelector((state) => state.renderPreviewSegments)
  const range = useEditorSelector((state) => state.ramPreviewRange)
  const segments: Segment[] = rendered.length ? rendered : range ? [range] : []
  // Empty or reversed stretches would get a width of zero or less. One from 2 to 5 seconds at 40
  // pixels per second starts at 80 and is 120 wide.
  return segments
    .filter((segment) => segment.end > segment.start)
    .map(({ start, end, status }) => (
      <div
        key={`${start}-${end}`}
        title={`${status ?? 'RAM Preview'}: ${tenths(start)} - ${tenths(end)}`}
        style={{ left: start * pxPerSec, width: (end - start) * pxPerSec }}
        className={cx('absolute bottom-0 h-[3px]', status ? (TONES[status] ?? PENDING) : TONES.cached)}
      />
    ))
}

export function TimelineRuler({ view }: { view: ViewWindow }) {
  const stage = useStage()
  const pxPerSec = usePxPerSec()
  const mode = useEditorSelector((state) => state.timelineDisplayMode)
  // How many real seconds one labelled second takes; an fps of zero or none counts as 30. It
  // stretches the scale of the ticks alone, while markers, bars and playhead stay on pxPerSec.
  // With a value of 1.001 at 100 pixels per second, the label for second 1000 would lie at 100100
  // instead of 100000.
  const second = useEditorSelector(({ fps }) => (mode === 'samples' ? 1 : timecodeSecond(fps || 30)))
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: arrow keys, Home and End of the transport seek without a pointer
    <div
      data-testid="timeline-ruler"
      className="relative flex-1 cursor-pointer border-b border-line bg-surface-1 select-none"
      onPointerDown={(event) => event.button === 0 && scrub(stage, event, 'ruler')}
      onDoubleClick={(event) =>
        !stage.secondary &&
        stage.editor.dispatch({
          type: 'ADD_MARKER',
          payload: {
            time: Math.max(0, stage.frameAt(event.clientX)),
            label: '',
            color: DEFAULT_MARKER_COLOR,
          },
        })
      }
    >
      <TickLayer pxPerSec={pxPerSec * second} view={view} mode={mode} />
      {/* Markers, work area and preview are those of the open timeline, not of the source above it. */}
      {!stage.secondary && (
        <>
          <WorkAreaBar pxPerSec={pxPerSec} />
          <PreviewBars pxPerSec={pxPerSec} />
          <MarkerPins pxPerSec={pxPerSec} view={view} />
        </>
      )}
      <RulerPlayhead />
    </div>
  )
}

function RulerPlayhead() {
  const { editor } = useStage()
  const pxPerSec = usePxPerSec()
  const mark = useRef<HTMLDivElement>(null)
  const { playhead, zoom } = editor
  // Writes straight to the element, without React state. Time and zoom are read when it is called,
  // so the function kept from the first render still follows a later zoom: 3 seconds at 50 pixels
  // per second move the mark to 150px. The layout effect below calls it before the browser paints,
  // so a zoom never shows the mark at its old place.
  const draw = useRef(() => {
    if (mark.current) mark.current.style.transform = `translateX(${playhead.getTime() * zoom.pxPerSec}px)`
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new zoom moves the mark
  useLayoutEffect(() => draw.current(), [pxPerSec])
  // What subscribeTime returns serves as the effect's cleanup.
  useEffect(() => playhead.subscribeTime(draw.current), [playhead])
  return (
    <div
      ref={mark}
      className="pointer-events-none absolute inset-y-0 left-0 z-10 w-0.5 -translate-x-px bg-playhead will-change-transform"
    >
      <div className="absolute bottom-0 left-1/2 h-2.5 w-2.5 -translate-x-1/2 rounded-t-sm bg-playhead [clip-path:polygon(0_0,100%_0,100%_55%,50%_100%,0_55%)]" />
    </div>
  )
}
