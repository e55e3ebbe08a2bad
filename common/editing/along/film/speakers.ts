import { CUT_TOLERANCE_S, clipEnd, inTimeOrder, sharedTime, type TimelineClip } from '@/common/project'

/** So much of a caption its voice is heard at least; it may stay a little longer. */
const MOST = 0.7

/** Whether a voice says the words of a caption, or only fades away there. */
export const isSaidBy = (caption: TimelineClip, voice: TimelineClip) =>
  clipEnd(voice) > caption.start + caption.duration * MOST

/** Finds the latest of many sounds that play where a caption begins and say it. Captions are asked for in time order. */
export function speakersAmong(sounds: TimelineClip[]) {
  const row = inTimeOrder(sounds)
  let [playing, next]: [TimelineClip[], number] = [[], 0]
  return (caption: TimelineClip, says: (sound: TimelineClip) => boolean): TimelineClip | undefined => {
    while (next < row.length && row[next]!.start < caption.start + CUT_TOLERANCE_S) playing.push(row[next++]!)
    playing = playing.filter((sound) => clipEnd(sound) > caption.start + CUT_TOLERANCE_S)
    return playing.findLast(says)
  }
}

type Span = Parameters<typeof sharedTime>[0]

/** For how long others are seen or heard while something is. */
export const sharedWith = (one: Span, others: readonly Span[]): number =>
  others.reduce((seconds, other) => seconds + Math.max(0, sharedTime(one, other)), 0)

export const isMostlyWith = (one: TimelineClip, others: readonly Span[]) =>
  sharedWith(one, others) > one.duration / 2
