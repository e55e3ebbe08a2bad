import type { TimelineClip } from './clip'
import type { Transition } from './effects'
import type { TimelineTrack } from './track'
import { clipEnd } from './tracks'

/** Largest distance between a clip's end and the next one's start that still counts as a cut. */
export const CUT_TOLERANCE_S = 0.05

/** How far apart edges of picture and sound, or places in their source, may lie that were one before they were rounded. */
export const SEAM_S = 0.02

/** Times nearer than that are the same. */
export const SAME_TIME_S = 0.001
export const isSameTime = (one: number, other: number) => Math.abs(one - other) < SAME_TIME_S

/** Shorter clips can't be taken hold of any more. */
export const SHORTEST_CLIP_S = 0.1
/** Edges are dragged no further: a hand would lose the clip. */
export const SHORTEST_BY_HAND_S = 0.5

export const isCutBetween = (
  before: Pick<TimelineClip, 'start' | 'duration'>,
  after: Pick<TimelineClip, 'start'>,
): boolean => Math.abs(after.start - clipEnd(before)) <= CUT_TOLERANCE_S

/** The place where one clip ends and the next one of its track begins. */
export interface CutPoint {
  id: string
  time: number
  trackId: string
  fromClipId: string
  toClipId: string
  fromTitle: string
  toTitle: string
}

const titleOf = (clip: { title?: string; name?: string }) => clip.title || clip.name || 'Clip'

export function findCutPoints(tracks: readonly TimelineTrack[]): CutPoint[] {
  const cuts: CutPoint[] = []
  for (const track of tracks) {
    const clips = track.clips.filter((clip) => Number.isFinite(clip.start)).sort((a, b) => a.start - b.start)
    for (let i = 1; i < clips.length; i++) {
      const from = clips[i - 1]!
      const to = clips[i]!
      if (!isCutBetween(from, to)) continue
      cuts.push({
        id: `${from.id}->${to.id}`,
        time: clipEnd(from),
        trackId: track.id,
        fromClipId: from.id,
        toClipId: to.id,
        fromTitle: titleOf(from),
        toTitle: titleOf(to),
      })
    }
  }
  return cuts.sort((a, b) => a.time - b.time)
}

export function transitionAtCut(
  tracks: readonly TimelineTrack[],
  { fromClipId, toClipId }: Pick<CutPoint, 'fromClipId' | 'toClipId'>,
): Transition | null {
  for (const track of tracks) {
    for (const clip of track.clips) {
      if (clip.id === fromClipId && clip.transitionOut) return clip.transitionOut
      // Older projects keep the one of the whole cut with its second clip.
      const coming = clip.id === toClipId && (clip.transitionIn ?? clip.transition)
      if (coming) return coming
    }
  }
  return null
}
