/*
 * Lists the search hits in a box three rows high and reports a click by the hit's index. The
 * scroll offset decides which slice of rows is drawn; an inner box as tall as the whole list keeps
 * the scrollbar right, and its top padding pushes the slice to its place. When the current hit
 * changes, an effect scrolls it into sight, and that scrolling in turn updates the slice.
 */
import { useEffect, useRef, useState } from 'react'
import { preciseTime } from '@/common/time'
import { cx, PlainButton } from '@/ui/shell/kit'
import type { TimelineSearchResult } from './search'

/**
 * Row height in pixels. It has to equal the h-7 of the rows, or the computed offsets drift away
 * from what is drawn.
 */
const ROW = 28
/** The chosen clip has to stay in sight below. */
const SHOWN_ROWS = 3
const SPARE_ROWS = 8
const DRAWN_ROWS = SHOWN_ROWS + 2 * SPARE_ROWS

interface Props {
  hits: readonly TimelineSearchResult[]
  current: number
  onChoose(index: number): void
}

/** Only the rows in sight are drawn: a word can be in thousands of clips. */
export function HitList({ hits, current, onChoose }: Props) {
  const list = useRef<HTMLDivElement>(null)
  // With 100 hits and an offset of 1400, row 50 is topmost; less 8 spare rows, rows 42 to 60 are
  // drawn.
  const [top, setTop] = useState(0)
  useEffect(() => {
    const { scrollTop } = list.current!
    // Scrolls no further than needed. Row 10 is fully visible from 224 to 280: an offset of 0
    // becomes 224, 400 becomes 280, and 250 stays.
    const lowest = (current + 1 - SHOWN_ROWS) * ROW
    list.current!.scrollTop = Math.min(Math.max(scrollTop, lowest), current * ROW)
  }, [current])

  // The list may have become shorter than it was scrolled.
  const first = Math.max(0, Math.min(Math.floor(top / ROW) - SPARE_ROWS, hits.length - DRAWN_ROWS))
  return (
    <div
      ref={list}
      role="listbox"
      aria-label="Treffer"
      data-scrolls
      style={{ maxHeight: SHOWN_ROWS * ROW }}
      className="overflow-y-auto px-2"
      onScroll={({ currentTarget }) => setTop(currentTarget.scrollTop)}
    >
      <div style={{ height: hits.length * ROW, paddingTop: first * ROW }}>
        {hits.slice(first, first + DRAWN_ROWS).map((hit, offset) => {
          // The offset counts within the slice, so first is added to get the index in hits.
          const isCurrent = first + offset === current
          return (
            <PlainButton
              key={hit.clipId}
              role="option"
              aria-selected={isCurrent}
              onClick={() => onChoose(first + offset)}
              className={cx(
                'flex h-7 w-full items-center gap-3 rounded px-2 text-left text-[12px]',
                isCurrent ? 'bg-accent/15 text-accent' : 'hover:bg-text/8',
              )}
            >
              <span className="w-8 font-mono text-[10px] text-muted">
                {hit.clipType.slice(0, 3).toUpperCase()}
              </span>
              <span className="min-w-0 flex-1 truncate">{hit.clipName}</span>
              <span className="max-w-40 truncate text-muted">{hit.trackName}</span>
              <span className="w-14 text-right font-mono text-[11px] text-muted">
                {preciseTime(hit.startTime)}
              </span>
            </PlainButton>
          )
        })}
      </div>
    </div>
  )
}
