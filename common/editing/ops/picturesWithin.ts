import type { Composition, TimelineClip, TimelineTrack } from '@/common/project'
import { nestedComposition } from '@/common/timeline'
import { pieceOf } from './cut'
import { momentsOf } from './moments'
import { isHeldOnFilm, type SeenClip } from './pictureBelow'

const PICTURES: readonly TimelineClip['type'][] = ['video', 'image', 'precomp']

/** Seconds. */
const UNSEEN = 0.001

/** The pictures of a composition at the times at which a clip shows them; none where that plays it faster or slower. */
function tracksWithin(clip: SeenClip, compositions: readonly Composition[]): TimelineTrack[] {
  const shown = nestedComposition(clip, compositions)
  if (!shown || clip.disabled || isHeldOnFilm(clip)) return []
  const { toMedium } = momentsOf(clip)
  const first = toMedium(0)
  const isEven = [clip.duration / 2, clip.duration].every(
    (time) => Math.abs(toMedium(time) - first - time) < UNSEEN,
  )
  if (!isEven) return []
  const seen = (inner: TimelineClip): SeenClip[] => {
    const from = Math.max(0, first - inner.start)
    const to = Math.min(inner.duration, first + clip.duration - inner.start)
    if (!PICTURES.includes(inner.type) || to - from < UNSEEN) return []
    const isWhole = from === 0 && to === inner.duration
    const piece = isWhole ? inner : pieceOf(inner, from, to, inner.id)
    return [{ ...piece, id: `${clip.id}/${inner.id}`, start: piece.start - first + clip.start, within: clip }]
  }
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
