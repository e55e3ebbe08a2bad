import { memo } from 'react'
import { inSight, type TimelineClip, type TimelineTrack } from '@/common/project'
import { parentIdOf } from '@/common/timeline'
import { HEADER_WIDTH } from '../geometry'

interface Props {
  rows: readonly TimelineTrack[]
  /** Top of each row in the lanes' coordinates. */
  tops: readonly number[]
  pxPerSec: number
  shyMode: boolean
}

function Arrows({ rows, tops, pxPerSec, shyMode }: Props) {
  const clips = rows.flatMap((track, row) =>
    inSight(track.clips, shyMode).map((clip) => ({ clip, top: tops[row]! })),
  )
  const children = clips.filter(({ clip }) => parentIdOf(clip))
  if (!children.length) return null
  const byId = new Map(clips.map((entry) => [entry.clip.id, entry]))
  const centre = (clip: TimelineClip) => HEADER_WIDTH + (clip.start + clip.duration / 2) * pxPerSec
  const lines = children.flatMap(({ clip, top }) => {
    const parent = byId.get(parentIdOf(clip)!)
    return parent
      ? [{ id: clip.id, x1: centre(clip), y1: top + 4, x2: centre(parent.clip), y2: parent.top + 52 }]
      : []
  })
  return (
    <svg
      aria-hidden="true"
      className="pointer-events-none absolute inset-0 z-[15] size-full overflow-visible stroke-clip-precomp"
    >
      <defs>
        <marker
          id="parent-arrow"
          viewBox="0 0 8 8"
          refX="7"
          refY="4"
          markerWidth="6"
          markerHeight="6"
          orient="auto"
        >
          <path d="M0 0L8 4L0 8z" className="fill-clip-precomp stroke-none" />
        </marker>
      </defs>
      {lines.map(({ id, ...line }) => (
        <line key={id} {...line} strokeWidth="1.5" strokeDasharray="4 3" markerEnd="url(#parent-arrow)" />
      ))}
    </svg>
  )
}

/** From every clip to the one that it follows. */
export const ParentLinkArrows = memo(Arrows)
