import { dropFields, isSameTime, sourceRange, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { isEqual } from './flatten'
import { type Then, takeBack } from './values'

export type PlacedClip = TimelineClip & { onTrack: string }

const SPAN = ['id', 'start', 'duration', 'inPoint', 'outPoint', 'sourceIn', 'sourceOut'] as const

const withoutSpan = (clip: PlacedClip) => dropFields(clip, SPAN)

const lengthOf = (clip: TimelineClip) => {
  const { in: from, out: to } = sourceRangeOf(clip)
  return to - from
}
/** How long a second of its source is seen. */
export const paceOf = (clip: TimelineClip) => clip.duration / (lengthOf(clip) || clip.duration || 1)

/**
 * A clip, or a piece that somebody has cut off it since, without what a turn has changed: what was trimmed and moved
 * later stays so.
 */
export function takeBackClip(
  clip: Then<PlacedClip>,
  lose: () => void,
  { isFirst, isLast }: { isFirst: boolean; isLast: boolean },
): PlacedClip {
  const { old, made, here } = clip
  if (isEqual(made, here)) return old
  const rest = takeBack(
    { old: withoutSpan(old), made: withoutSpan(made), here: withoutSpan(here) },
    lose,
  ) as object
  const [was, then, now] = [old, made, here].map(sourceRangeOf)
  /** What somebody has put back already stays. */
  const change = (before: number, after: number, value: number) =>
    isSameTime(before, value) ? 0 : before - after
  const head = isFirst ? change(was!.in, then!.in, now!.in) : 0
  const tail = isLast ? change(was!.out, then!.out, now!.out) : 0
  const range = { in: now!.in + head, out: now!.out + tail }
  const hasSource = here.inPoint !== undefined || here.sourceIn !== undefined
  const duration = (here.duration * paceOf(old)) / paceOf(made) + (tail - head) * paceOf(old)
  return {
    ...(rest as PlacedClip),
    id: here.id,
    start: here.start + change(old.start, made.start, here.start),
    duration,
    ...(hasSource && sourceRange(range.in, range.out)),
  }
}

/** Whether somebody has worked on a clip, and not only moved or cut it. */
export const isWorkedOn = (made: PlacedClip, here: PlacedClip): boolean =>
  !isEqual({ ...withoutSpan(made), onTrack: '' }, { ...withoutSpan(here), onTrack: '' })
