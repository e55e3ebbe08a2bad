/*
 * Draws small signs over a clip in the timeline, on top of its picture or waveform. ClipMarks
 * reads the group, parent, lock, label colour and fades of one clip and mounts a sign just for
 * those that are present. Locks and the clip being edited solo come from the shared clip facts,
 * the parent's title from the editor state. The group frame, the lock frame and the fade curves
 * let the pointer through, so that presses still reach the clip.
 */
import { groupIdOf } from '@/common/captions'
import { type AudioCrossfade, isOfClip, type TimelineClip } from '@/common/project'
import { parentIdOf } from '@/common/timeline'
import { useEditorSelector } from '@/ui/editor/state'
import { Emoji } from '@/ui/shell/fonts'
import { findClip } from '../selection'
import { crossfadePaths } from '../track/crossfadeCurves'
import { useClipFacts } from './clipFacts'

/**
 * Adds up the character codes, so a group keeps its colour with nothing stored: "ab" gives 97 + 98
 * = 195. Ids with the same letters in another order share a hue.
 */
const hueOf = (groupId: string) => [...groupId].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % 360

function GroupTag({ clip, groupId }: { clip: TimelineClip; groupId: string }) {
  const { soloEditClipId } = useClipFacts()
  const color = `hsl(${hueOf(groupId)} 70% 50%)`
  return (
    <div
      style={{ boxShadow: `inset 0 0 0 1px ${color}` }}
      className="pointer-events-none absolute inset-0 rounded-[inherit]"
    >
      <span className="absolute right-0.5 bottom-0.5 flex items-center gap-1 rounded bg-surface-3 px-1 text-[8px] leading-3">
        <span className="size-1.5 rounded-full" style={{ background: color }} />
        {isOfClip(clip.id, soloEditClipId) ? 'Solo' : 'Group'}
      </span>
    </div>
  )
}

function ParentTag({ parentId }: { parentId: string }) {
  // Gives a string or null. An empty title falls back to the id, and a parent that isn't found
  // shows no tag.
  const title = useEditorSelector((state) => {
    const parent = findClip(state.tracks, parentId)?.clip
    return parent ? parent.title || parent.id : null
  })
  return title ? (
    <span
      title={`Parent: ${title}`}
      className="absolute bottom-0.5 left-0.5 max-w-[60%] truncate rounded-sm bg-surface/60 px-1 text-[8px] leading-3"
    >
      ↪ {title}
    </span>
  ) : null
}

interface ForeignLock {
  userId?: string
  username?: string
  color?: string
}

/**
 * Without a colour the inline styles are undefined and the warning colours of the classes show.
 */
const LockBorder = ({ lock }: { lock: ForeignLock }) => (
  <div
    style={{ borderColor: lock.color }}
    className="pointer-events-none absolute inset-0 rounded-[inherit] border-2 border-warning"
  >
    <span
      style={{ background: lock.color }}
      className="absolute top-0 left-0 bg-warning px-1 text-[9px] leading-3 font-bold text-surface"
    >
      <Emoji of="🔒" /> {lock.username}
    </span>
  </div>
)

/**
 * In pixels; a fade drawn narrower than this is left out.
 */
const NARROWEST_FADE = 3

function FadeCurve({
  fade,
  side,
  pxPerSec,
  clipWidth,
}: {
  fade: AudioCrossfade
  side: 'in' | 'out'
  pxPerSec: number
  clipWidth: number
}) {
  // A fade of 2 s at 100 px per second is 200 px wide, but 150 on a clip of 150 px. The negated
  // comparison below also turns away NaN, which a plain "less than" would let through.
  const width = Math.min(fade.duration * pxPerSec, clipWidth)
  // One that goes over the cut is drawn there, for both clips.
  if (fade.beyondCut || !(width >= NARROWEST_FADE)) return null
  // The curve is stretched from a square of 100 units to the width of the fade; the non-scaling
  // stroke keeps its line evenly thick.
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 100 100"
      preserveAspectRatio="none"
      style={{ width, [side === 'in' ? 'left' : 'right']: 0 }}
      className="pointer-events-none absolute inset-y-0 h-full fill-none stroke-text/40"
    >
      <path d={crossfadePaths(fade.type)[side]} vectorEffect="non-scaling-stroke" strokeWidth="1.5" />
    </svg>
  )
}

/** Signs that few clips carry: group, parent, lock of another user, label colour, fades. */
export function ClipMarks({
  clip,
  pxPerSec,
  width,
}: {
  clip: TimelineClip
  pxPerSec: number
  width: number
}) {
  const lock = useClipFacts().locks[clip.id] as ForeignLock | undefined
  const parentId = parentIdOf(clip)
  const groupId = groupIdOf(clip)
  // Later signs lie over earlier ones, so the lock comes last.
  return (
    <>
      {clip.labelColor && (
        <span
          style={{ background: clip.labelColor }}
          className="absolute inset-x-0 bottom-0 h-[3px] rounded-b-[inherit]"
        />
      )}
      {clip.crossfadeIn && (
        <FadeCurve fade={clip.crossfadeIn} side="in" pxPerSec={pxPerSec} clipWidth={width} />
      )}
      {clip.crossfadeOut && (
        <FadeCurve fade={clip.crossfadeOut} side="out" pxPerSec={pxPerSec} clipWidth={width} />
      )}
      {parentId && <ParentTag parentId={parentId} />}
      {groupId && <GroupTag clip={clip} groupId={groupId} />}
      {lock && <LockBorder lock={lock} />}
    </>
  )
}
