/*
 * Draws thin bars along the bottom of the ruler, one for each stretch of preview. Times in seconds
 * are multiplied by pxPerSec for position and width, and the status picks the color.
 */
import { useEditorSelector } from '@/ui/editor/state'
import { cx } from '@/ui/shell/kit'

interface Segment {
  start: number
  end: number
  status?: string
}

const TONES: Record<string, string> = {
  cached: 'bg-success opacity-85',
  rendering: 'bg-warning opacity-80',
}
/**
 * For a status that TONES does not name. A segment with no status at all takes the cached tone.
 */
const PENDING = 'bg-error opacity-30'

const tenths = (seconds: number) => `${seconds.toFixed(1)}s`

/** Which stretches are ready to play without computing. */
export function PreviewBars({ pxPerSec }: { pxPerSec: number }) {
  const rendered = useEditorSelector((state) => state.renderPreviewSegments)
  const range = useEditorSelector((state) => state.ramPreviewRange)
  // The two sources are not mixed: a single rendered segment is enough to hide the RAM range.
  const segments: Segment[] = rendered.length ? rendered : range ? [range] : []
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
