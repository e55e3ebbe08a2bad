import {
  type EditorState,
  isMainTrack,
  isRemapped,
  isSameTime,
  leadsFilm,
  SEAM_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf, speedCurveOf } from '@/common/speed'
import { pieceOf } from './cut'
import { timesAsFast } from './retime'

/** As deep as scenes lie in each other. */
export const MOST_LEVELS = 8

/** The clips of each composition, whichever is open. */
export const tracksById = ({ compositions, activeCompositionId, tracks }: EditorState) =>
  new Map(compositions.map((one) => [one.id, one.id === activeCompositionId ? tracks : one.tracks]))

/** The pictures that a scene tells its story with: what was made of clips has no main track, but a lowest one. */
function storyOf(tracks: readonly TimelineTrack[] = []): readonly TimelineClip[] {
  const pictures = tracks.filter(({ type, clips }) => type === 'video' && clips.length > 0)
  return (pictures.find(leadsFilm) ?? pictures.at(-1))?.clips ?? []
}

/** The pictures that a clip of a scene shows, at their times outside; the clip itself where these can't be told. */
function picturesOf(clip: TimelineClip, scenes: ReturnType<typeof tracksById>, level = 0): TimelineClip[] {
  const story = clip.type === 'precomp' ? storyOf(scenes.get(clip.compositionId ?? '')) : []
  const isEven = !clip.isReversed && !isRemapped(clip) && !speedCurveOf(clip.speed)
  if (story.length === 0 || !isEven || level === MOST_LEVELS) return [clip]
  const range = sourceRangeOf(clip)
  const rate = (range.out - range.in) / clip.duration
  return story.flatMap((one) => {
    const [from, to] = [Math.max(0, range.in - one.start), Math.min(one.duration, range.out - one.start)]
    if (to - from < SEAM_S) return []
    const isWhole = from === 0 && isSameTime(to, one.duration)
    const shown = timesAsFast(isWhole ? one : pieceOf(one, from, to, one.id), rate)
    const start = clip.start + (one.start + from - range.in) / rate
    return picturesOf({ ...shown, start }, scenes, level + 1)
  })
}

/** A film with the pictures of its scenes in place of these. */
export function withScenesOpen(film: EditorState, scenes: ReturnType<typeof tracksById>): EditorState {
  const seen = new Set<string>()
  const opened = (clip: TimelineClip): TimelineClip[] => {
    const shown = picturesOf(clip, scenes)
    if (shown[0] === clip || !clip.compositionId) return [clip]
    // One that is seen twice has its pictures twice.
    const before = seen.has(clip.compositionId) ? `${clip.id}:` : ''
    seen.add(clip.compositionId)
    return shown.map((one) => ({ ...one, id: before + one.id, groupId: clip.groupId }))
  }
  const tracks = film.tracks.map((track) =>
    isMainTrack(track) ? { ...track, clips: track.clips.flatMap(opened) } : track,
  )
  return { ...film, tracks }
}
