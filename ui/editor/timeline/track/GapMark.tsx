import { gapAt, type TimelineTrack } from '@/common/project'
import { useEditorSelector } from '@/ui/editor/state'

/** The empty stretch that was clicked; Delete closes it. */
export function GapMark({ track, pxPerSec }: { track: TimelineTrack; pxPerSec: number }) {
  const time = useEditorSelector(({ selectedGap }) =>
    selectedGap?.trackId === track.id ? selectedGap.time : null,
  )
  const gap = time === null ? undefined : gapAt(track, time)
  if (!gap) return null
  return (
    <div
      data-testid="gap"
      style={{ left: gap.start * pxPerSec, width: (gap.end - gap.start) * pxPerSec }}
      className="pointer-events-none absolute inset-y-1 rounded border border-accent bg-accent/15"
    />
  )
}
