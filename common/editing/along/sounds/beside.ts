import { clipEnd, isRemapped, SEAM_S, sourceRange, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { keepAnimations, pieceOf, playing } from '../../ops/cut'
import { meanRate, sourceWaysOf } from '../../ops/limits'
import { timesAsFast } from '../../ops/retime'
import { shiftTimes } from '../../ops/timed'

const ROUNDING = 1e-6

/** Where a clip shows the beginning of its stretch of source; a piece of a remapped one keeps the whole stretch. */
const beginningOf = (clip: TimelineClip) =>
  clip.start + (isRemapped(clip) ? clip.timeRemap.keyframes[0]!.time : 0)

const isEven = ({ speed }: TimelineClip) => !speed?.mode || speed.mode === 'standard'

/** Both play as fast, unless the picture was made anew with its speed in it, or is a composition. */
export const timesAsFastAs = (picture: TimelineClip, sound: TimelineClip) =>
  isEven(picture) && isEven(sound) ? meanRate(sound) / meanRate(picture) : 1

/** How many seconds of its source a sound is ahead of its picture. People put sound right that way. */
export function aheadOf(picture: TimelineClip, sound: TimelineClip): number {
  const shown = sourceWaysOf(picture).toSource(beginningOf(sound) - beginningOf(picture))
  const ahead = sourceRangeOf(sound).in - shown * timesAsFastAs(picture, sound)
  return Math.abs(ahead) < ROUNDING ? 0 : ahead
}

/** A sound that plays in each moment what its picture shows there, between its own edges. */
export function besidePicture(sound: TimelineClip, picture: TimelineClip, ahead: number, times = 1) {
  const { speed } = timesAsFast(picture, times)
  const from = sound.start - picture.start
  const to = from + sound.duration
  const { toSource } = sourceWaysOf(picture)
  const whole = sourceRangeOf(picture)
  const played = isRemapped(picture) ? whole : { in: toSource(from), out: toSource(to) }
  const source = { in: played.in * times + ahead, out: played.out * times + ahead }
  // Before its beginning a sound has nothing to play.
  if (source.in < -ROUNDING) return sound
  const part = playing(picture, from, to, source)
  const timeRemap = isRemapped(picture)
    ? {
        ...(part.timeRemap ?? picture.timeRemap),
        keyframes: shiftTimes(picture.timeRemap.keyframes, -from),
      }
    : undefined
  return { ...sound, speed, ...part, ...sourceRange(Math.max(0, source.in), source.out), timeRemap }
}

/** A sound without what is heard before and behind its picture; itself where there is no such part, or no other. */
export function withinPicture(sound: TimelineClip, picture: TimelineClip): TimelineClip {
  const isWithin = picture.start <= sound.start && clipEnd(sound) <= clipEnd(picture) + ROUNDING
  const start = Math.max(sound.start, picture.start)
  const duration = Math.min(clipEnd(sound), clipEnd(picture)) - start
  return duration > 0 && !isWithin
    ? { ...keepAnimations(sound, start - sound.start), start, duration }
    : sound
}

/** What of a sound is heard before and behind its picture, as pieces. */
export function beyondPicture(sound: TimelineClip, picture: TimelineClip): TimelineClip[] {
  const { start, duration } = withinPicture(sound, picture)
  const [from, to] = [start - sound.start, start + duration - sound.start]
  return [
    ...(from > SEAM_S ? [pieceOf(sound, 0, from, `${sound.id}_before`)] : []),
    ...(to < sound.duration - SEAM_S ? [pieceOf(sound, to, sound.duration, `${sound.id}_behind`)] : []),
  ]
}

/** A sound that runs backwards with its picture, or forwards again: it plays the same copy, which holds no more. */
export function turnedWith(sound: TimelineClip, picture: TimelineClip): TimelineClip {
  const { isReversed, reversedMediaPath, reversedSourceIn, reversedSourceOut } = picture
  if (Math.min(clipEnd(sound), clipEnd(picture)) <= Math.max(sound.start, picture.start)) return sound
  return {
    ...besidePicture(withinPicture(sound, picture), picture, 0),
    isReversed,
    reversedMediaPath,
    reversedSourceIn,
    reversedSourceOut,
  }
}
