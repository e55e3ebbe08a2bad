import { clipAudioOf } from '@/common/audio'
import { mapValues } from '@/common/basics'
import { onSamePictures, pieceOf, sourceWaysOf, withEdges } from '@/common/editing'
import { dropFields, isSameTime, seenProps, sourceRange, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { isEqual } from './flatten'
import { type Then, takeBack } from './values'

export type PlacedClip = TimelineClip & { onTrack: string }

const SPAN = ['id', 'start', 'duration', 'inPoint', 'outPoint', 'sourceIn', 'sourceOut'] as const

const withoutSpan = (clip: PlacedClip) => dropFields(clip, SPAN)

/** How long a second of its source is seen. */
export function paceOf(clip: TimelineClip): number {
  const { in: from, out: to } = sourceRangeOf(clip)
  return clip.duration / (to - from || clip.duration || 1)
}

/** A clip as it would be had somebody cut or trimmed it to this stretch: what moves in it counts from its beginning. */
function cutTo(clip: PlacedClip, range: { in: number; out: number }, id: string): PlacedClip {
  const [from, to] = [range.in, range.out].map(sourceWaysOf(clip).toClip) as [number, number]
  if (isSameTime(to - from, clip.duration))
    return { ...clip, ...onSamePictures(clip, { ...clip, ...sourceRange(range.in, range.out) }) }
  const cut = id === clip.id ? withEdges(clip, from, to, range) : pieceOf(clip, from, to, id)
  return { ...cut, onTrack: clip.onTrack }
}

/**
 * A clip, or a piece that somebody has cut off it since, without what a turn has changed: what was trimmed and moved
 * later stays so.
 */
export function takeBackClip(
  { old, made, here }: Then<PlacedClip>,
  lose: () => void,
  { isFirst, isLast }: { isFirst: boolean; isLast: boolean },
): PlacedClip {
  if (isEqual(made, here)) return old
  const [was, then, now] = [old, made, here].map(sourceRangeOf)
  /** What somebody has put back already stays. */
  const change = (before: number, after: number, value: number) =>
    isSameTime(before, value) ? 0 : before - after
  const head = isFirst ? change(was!.in, then!.in, now!.in) : 0
  const tail = isLast ? change(was!.out, then!.out, now!.out) : 0
  const range = { in: now!.in + head, out: now!.out + tail }
  // A first change of its sound writes down all of that.
  const isSameSound = [old, here].some(({ audio }) => isEqual(audio, made.audio))
  const valuesOf = (one: PlacedClip) => withoutSpan(isSameSound ? one : { ...one, audio: clipAudioOf(one) })
  const [before, after] = [cutTo(old, now!, here.id), cutTo(made, now!, here.id)]
  const whole = (clip: PlacedClip) => cutTo(clip, range, here.id)
  const [left, cut, grown] = [whole(old), whole(after), whole(here)]
  // What is trimmed runs along a part of its curve, which is no other speed.
  const isSameSpeed = isEqual(old.speed, made.speed) || isEqual(before.speed, after.speed)
  if (isSameSpeed && !isEqual(after.speed, here.speed)) cut.speed = left.speed
  const rest = takeBack(mapValues({ old: left, made: cut, here: grown }, valuesOf), lose) as PlacedClip
  const hasSource = here.inPoint !== undefined || here.sourceIn !== undefined
  return {
    ...rest,
    id: here.id,
    start: here.start + change(old.start, made.start, here.start),
    duration: (isEqual(rest.speed, grown.speed) ? grown : left).duration,
    ...(hasSource && sourceRange(range.in, range.out)),
  }
}

const workOn = (clip: PlacedClip) => ({ ...withoutSpan(clip), props: seenProps(clip.props), onTrack: '' })

/** Whether somebody has worked on a clip, and not only moved or cut it. */
export const isWorkedOn = (made: PlacedClip, here: PlacedClip): boolean =>
  !isEqual(workOn(made), workOn(here))
