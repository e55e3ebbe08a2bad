import { memo } from 'react'
import type { TimelineClip } from '@/common/project'
import { cx } from '@/ui/shell/kit'
import { clipTone, clipWidth } from './clip-look'

export interface ClipViewProps {
  clip: TimelineClip
  pxPerSec: number
  selected: boolean
  mediaName?: string
  trackLocked?: boolean
  trackHidden?: boolean
}

/** Below this width a clip is a plain bar: nothing in it could be read. */
const READABLE = 24

function View({ clip, pxPerSec, selected, mediaName, trackLocked, trackHidden }: ClipViewProps) {
  const width = clipWidth(clip, pxPerSec)
  const title = clip.title || clip.id
  const source = mediaName && mediaName !== clip.title ? mediaName : null
  return (
    <div
      data-clip-id={clip.id}
      data-selected={selected || undefined}
      tabIndex={selected ? 0 : -1}
      role="option"
      aria-selected={selected}
      title={source ? `${title} — ${source}` : title}
      style={{ left: clip.start * pxPerSec, width, '--tone': clipTone(clip) } as React.CSSProperties}
      className={cx(
        'timeline-clip group/clip absolute top-1 bottom-1 rounded outline-none',
        trackLocked ? 'opacity-60' : trackHidden && 'opacity-50',
        clip.disabled && 'opacity-30',
      )}
    >
      {width >= READABLE && (
        <div className="flex h-5 items-center gap-1.5 overflow-hidden px-2 text-[11px]">
          <span className="truncate">{title}</span>
          {source && <span className="truncate text-[10px] text-text/60">{source}</span>}
        </div>
      )}
      {!trackLocked && width > 8 && (
        <>
          <span data-edge="start" className="timeline-edge left-0" />
          <span data-edge="end" className="timeline-edge right-0" />
        </>
      )}
    </div>
  )
}

export const ClipView = memo(View)
