import type { TimelineClip } from './clip'

/** Clips by start; a list already in order stays the same list. */
export function inTimeOrder(clips: TimelineClip[]): TimelineClip[] {
  const isOrdered = clips.every((clip, i) => i === 0 || clips[i - 1]!.start <= clip.start)
  return isOrdered ? clips : clips.toSorted((a, b) => a.start - b.start)
}

/** Lays clips end to end from 0 in the given order; clips that already lie right keep their record. */
export function packInOrder(clips: TimelineClip[]): TimelineClip[] {
  let end = 0
  let moved = false
  const packed = clips.map((clip) => {
    const start = end
    end += clip.duration
    if (clip.start === start) return clip
    moved = true
    return { ...clip, start }
  })
  return moved ? packed : clips
}

/** The main track has no gaps: its clips follow each other from 0 in time order. */
export const packClips = (clips: TimelineClip[]) => packInOrder(inTimeOrder(clips))
