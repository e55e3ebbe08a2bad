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

/** The clips on tracks and within the compositions there, however deep, these once each. */
export function clipsWithin(
  tracks: readonly TimelineTrack[],
  compositions: readonly Composition[] = [],
  isMeant: (clip: TimelineClip, track: TimelineTrack) => boolean = () => true,
  seen = new Set<Composition>(),
): TimelineClip[] {
  const meant = tracks.flatMap((track) => track.clips.filter((clip) => isMeant(clip, track)))
  return meant.flatMap((clip) => {
    const inner = nestedComposition(clip, compositions)
    if (!inner || seen.has(inner)) return [clip]
    seen.add(inner)
    return [clip, ...clipsWithin(inner.tracks, compositions, isMeant, seen)]
  })
}

/** What a film shows, also within its compositions. */
export const drawnClips = (tracks: readonly TimelineTrack[], compositions?: readonly Composition[]) =>
  clipsWithin(
    tracks,
    compositions,
    (clip, { hidden, type }) => !(hidden || type === 'audio' || clip.disabled || clip.guideLayer),
  )

/** Whether a composition shows another one, however deep. Inside of that it would show nothing. */
export const showsComposition = (
  { tracks }: Pick<Composition, 'tracks'>,
  id: string,
  compositions: readonly Composition[],
): boolean =>
  clipsWithin(tracks, compositions).some((clip) => clip.type === 'precomp' && clip.compositionId === id)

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
