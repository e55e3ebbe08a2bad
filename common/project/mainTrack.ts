import type { TimelineClip } from './clip'

/** Clips by start; a list already in order stays the same list. */
export function inTimeOrder(clips: TimelineClip[]): TimelineClip[] {
  const isOrdered = clips.every((clip, i) => i === 0 || clips[i - 1]!.start <= clip.start)
  return isOrdered ? clips : clips.toSorted((a, b) => a.start - b.start)
}
