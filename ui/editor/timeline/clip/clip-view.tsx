import { memo } from 'react'
import type { TimelineClip } from '@/common/project'
import { cx } from '@/ui/shell/kit'
import { clipWidth } from './clip-look'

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
      data-type={clip.isFreezeFrame ? 'freeze' : clip.type}
      data-selected={selected || undefined}
      tabIndex={selected ? 0 : -1}
      role="option"
      aria-selected={selected}
      title={source ? `${title} — ${source}` : title}
      style={{ left: clip.start * pxPerSec, width }}
      className={cx(
        'timeline-clip',
        trackLocked ? 'opacity-60' : trackHidden && 'opacity-50',
        clip.disabled && 'opacity-30',
      )}
    >
      {width >= READABLE && (
        <div className="timeline-clip-title">
          {title}
          {source && <span>{source}</span>}
        </div>
      )}
    </div>
  )
}

export const ClipView = memo(View)
