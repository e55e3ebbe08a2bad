import type { Composition, TimelineClip, TimelineTrack } from '@/common/project'
import { nestedComposition } from '@/common/timeline'
import { momentsOf } from './moments'
import { shownBy, UNSEEN_S } from './openScenes'
import { isHeldOnFilm, type SeenClip } from './pictureBelow'

const PICTURES: readonly TimelineClip['type'][] = ['video', 'image', 'precomp']

/**
 * The pictures of a composition as a clip shows them, at the times at which it does: along a curve at its mean speed.
 * None where it stands still or runs backwards.
 */
function tracksWithin(clip: SeenClip, compositions: readonly Composition[]): TimelineTrack[] {
  const shown = nestedComposition(clip, compositions)
  if (!shown || clip.disabled || isHeldOnFilm(clip)) return []
  const { toMedium } = momentsOf(clip)
  const [first, last] = [toMedium(0), toMedium(clip.duration)]
  const played = last - first
  if (!(played > UNSEEN_S)) return []
  const rate = Math.abs(played - clip.duration) < UNSEEN_S ? 1 : played / clip.duration
  const seen = (inner: TimelineClip): SeenClip[] =>
    PICTURES.includes(inner.type)
      ? shownBy(clip, inner, first, rate).map((one) => ({ ...one, id: `${clip.id}/${one.id}`, within: clip }))
      : []
  const tracks = shown.tracks.map((track) => ({
    ...track,
    clips: track.hidden ? [] : track.clips.flatMap(seen),
  }))
  // One that contains itself ends.
  return withPicturesWithin(
    tracks,
    compositions.filter((one) => one !== shown),
  )
}

/** Tracks, with those of the compositions on them right below: what lies on such a picture goes with it, too. */
export const withPicturesWithin = (
  tracks: readonly TimelineTrack[],
  compositions: readonly Composition[],
): TimelineTrack[] =>
  tracks.flatMap((track) => {
    const within = track.clips
      .filter(({ type }) => type === 'precomp')
      .map((clip) => tracksWithin(clip, compositions))
    const rows = Math.max(0, ...within.map(({ length }) => length))
    return [
      track,
      ...Array.from({ length: rows }, (_, row) => ({
        ...track,
        clips: within.flatMap((own) => own[row]?.clips ?? []),
      })),
    ]
  })
