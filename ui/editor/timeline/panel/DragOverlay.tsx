import { createPortal } from 'react-dom'
import type { ReadableStore } from '@/common/store'
import { usePxPerSec, useStoreSelector } from '@/ui/editor/state'
import { cx } from '@/ui/shell/kit'
import { HEADER_WIDTH } from '../geometry'
import type { DragTooltip } from '../gestures/drag'
import type { Rect } from '../selection'
import { useStage } from '../stage'

/** Where a dragged edge has caught. Lies in the scrolled content. */
export function SnapLine() {
  const time = useStoreSelector(useStage().dragView, (view) => view.snapTime)
  const pxPerSec = usePxPerSec()
  if (time === null) return null
  return (
    <div
      data-testid="snap-line"
      style={{ left: HEADER_WIDTH + time * pxPerSec }}
      className="pointer-events-none absolute inset-y-0 z-[26] w-px bg-accent"
    />
  )
}

/** Where a dragged clip would come to lie, when that is not where it is held. */
export function LandingMark({ trackId, pxPerSec }: { trackId: string; pxPerSec: number }) {
  const landing = useStoreSelector(useStage().dragView, (view) =>
    view.landing?.trackId === trackId ? view.landing : null,
  )
  if (!landing) return null
  return (
    <div
      data-testid="landing"
      style={{ left: landing.start * pxPerSec, width: landing.duration * pxPerSec }}
      className="timeline-landing pointer-events-none absolute inset-y-1 z-[5] rounded border-2 border-dashed border-accent bg-accent/25"
    />
  )
}

function InsertLine({ y }: { y: number }) {
  const left = (useStage().area?.getBoundingClientRect().left ?? 0) + HEADER_WIDTH
  return (
    <div
      style={{ top: y - 2, left }}
      className="pointer-events-none fixed right-0 z-50 h-1 rounded-full bg-success"
    />
  )
}

const Tooltip = ({ tooltip }: { tooltip: DragTooltip }) => (
  <div
    role="status"
    style={{ left: tooltip.x, top: tooltip.y }}
    className={cx(
      'pointer-events-none fixed z-50 -translate-x-1/2 -translate-y-1/2 rounded bg-surface-3 px-2 py-0.5 text-center font-mono text-[11px] whitespace-nowrap shadow-lg',
      tooltip.blocked && 'text-error',
    )}
  >
    {tooltip.text}
    {tooltip.detail && <div className="text-[10px] text-muted">{tooltip.detail}</div>}
  </div>
)

/** What a drag shows over the window. */
export function DragOverlay() {
  const { dragView } = useStage()
  const insertY = useStoreSelector(dragView, (view) => view.insertY)
  const tooltip = useStoreSelector(dragView, (view) => view.tooltip)
  return createPortal(
    <>
      {insertY !== null && <InsertLine y={insertY} />}
      {tooltip && <Tooltip tooltip={tooltip} />}
    </>,
    document.body,
  )
}

export function Marquee({ marquee }: { marquee: ReadableStore<Rect | null> }) {
  const rect = useStoreSelector(marquee)
  if (!rect) return null
  return (
    <div
      style={{ left: rect.x1, top: rect.y1, width: rect.x2 - rect.x1, height: rect.y2 - rect.y1 }}
      className="pointer-events-none absolute z-[27] rounded-sm border border-accent bg-accent/15"
    />
  )
}
