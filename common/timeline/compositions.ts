import { type Composition, clipEnd, isDrawn, type TimelineClip, type TimelineTrack } from '@/common/project'
import { timelineEnd } from './clipOrder'
import { shownFrameTime } from './sourceTime'

export const nestedComposition = (
  clip: Pick<TimelineClip, 'type' | 'compositionId'>,
  compositions: readonly Composition[] | undefined,
) => (clip.type === 'precomp' ? compositions?.find(({ id }) => id === clip.compositionId) : undefined)

/** Where a composition ends in a film: with its last picture or title. Music that goes on there would leave black. */
export const shownEnd = (tracks: readonly TimelineTrack[]): number =>
  timelineEnd(tracks.filter(isDrawn)) || timelineEnd(tracks)

/** How long a composition can be played: to the end of its last clip; an empty one is as long as it was. */
export const compositionLength = ({ duration, tracks }: Composition) => timelineEnd(tracks) || duration || 0

/** How long clips can show it: those of older projects may go on to where it ended once. */
export const longestCompositionLength = (composition: Composition) =>
  Math.max(composition.duration || 0, compositionLength(composition))

/** Where a composition has the picture that a clip shows of it at a moment; undefined when none does. */
export function timeInside(id: string, time: number, tracks: readonly TimelineTrack[], fps: number) {
  const clip = tracks
    .flatMap(({ clips }) => clips)
    .find((one) => one.compositionId === id && one.start <= time && time < clipEnd(one))
  return clip && shownFrameTime(clip, time - clip.start, { fps })
}

/** Whether a composition shows another one, however deep. Inside of that it would show nothing. */
export function showsComposition(
  { id: outer, tracks }: Pick<Composition, 'id' | 'tracks'>,
  id: string,
  compositions: readonly Composition[],
  around: readonly string[] = [],
): boolean {
  const inner = tracks.flatMap(({ clips }) =>
    clips.flatMap((clip) => nestedComposition(clip, compositions) ?? []),
  )
  return inner.some(
    (one) =>
      one.id === id ||
      (!around.includes(one.id) && showsComposition(one, id, compositions, [...around, outer])),
  )
}

/** What a film shows on its tracks and within its compositions, each of these once. */
export function drawnClips(
  tracks: readonly TimelineTrack[],
  compositions: readonly Composition[] = [],
  seen = new Set<Composition>(),
): TimelineClip[] {
  const drawn = tracks.filter(({ hidden, type }) => !hidden && type !== 'audio').flatMap(({ clips }) => clips)
  return drawn.flatMap((clip) => {
    if (clip.disabled || clip.guideLayer) return []
    const inner = nestedComposition(clip, compositions)
    if (!inner || seen.has(inner)) return [clip]
    seen.add(inner)
    return [clip, ...drawnClips(inner.tracks, compositions, seen)]
  })
}

interface InnerPicture {
  clip: TimelineClip
  /** Where it lies, if not in the film itself. */
  compositionId?: string
}

/** The videos and images that a composition on the timeline is made of, however deep they lie. */
export function picturesInside(
  clip: TimelineClip,
  compositions: readonly Composition[],
  around: readonly string[] = [],
): InnerPicture[] {
  const composition = nestedComposition(clip, compositions)
  if (!composition || around.includes(composition.id)) return []
  const { id: compositionId, tracks } = composition
  return tracks
    .flatMap(({ clips }) => clips)
    .flatMap((inner) =>
      inner.type === 'video' || inner.type === 'image'
        ? [{ clip: inner, compositionId }]
        : picturesInside(inner, compositions, [...around, compositionId]),
    )
}
