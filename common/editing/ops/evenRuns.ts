import {
  CUT_TOLERANCE_S,
  clipEnd,
  inTimeOrder,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { isOnlyMoved } from './leaders'

/** Clips that follow each other and were only moved, all as far. */
export interface Run {
  from: number
  to: number
  by: number
}

/** Most of a long film goes as a whole, so that few clips have to be looked at one by one. */
export function evenRuns({ clips }: TimelineTrack, { clips: after }: TimelineTrack): Run[] {
  const now = new Map<string, TimelineClip>()
  for (const clip of after) now.set(clip.id, clip)
  const runs: Run[] = []
  let last: Run | undefined
  for (const clip of inTimeOrder(clips)) {
    const is = now.get(clip.id)
    if (!is || !isOnlyMoved(clip, is)) {
      last = undefined
      continue
    }
    const by = is.start - clip.start
    if (last && isSameTime(last.by, by)) last.to = clipEnd(clip)
    else {
      last = { from: clip.start, to: clipEnd(clip), by }
      runs.push(last)
    }
  }
  return runs
}

/** The run over which something lies; none where it reaches beyond. */
export function runUnder(runs: readonly Run[], start: number, end = start): Run | undefined {
  let [first, behind] = [0, runs.length]
  while (first < behind) {
    const middle = (first + behind) >> 1
    if (runs[middle]!.from <= start + CUT_TOLERANCE_S) first = middle + 1
    else behind = middle
  }
  const run = runs[first - 1]
  return run && end < run.to + CUT_TOLERANCE_S ? run : undefined
}
