import {
  type EditorState,
  isMainTrack,
  isRemapped,
  isSameTime,
  leadsFilm,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf, speedCurveOf } from '@/common/speed'
import { pieceOf } from './cut'
import { playedAsFast } from './retime'

/** What is shorter comes of rounding. */
export const UNSEEN_S = 0.001

/** As deep as scenes lie in each other. */
export const MOST_LEVELS = 8

/** The clips of each composition, whichever is open. */
export const tracksById = ({ compositions, activeCompositionId, tracks }: EditorState) =>
  new Map(compositions.map((one) => [one.id, one.id === activeCompositionId ? tracks : one.tracks]))

/** A clip of a composition where another one shows that, from a time in it on and so fast; nothing of what it leaves out. */
export function shownBy(whole: TimelineClip, inner: TimelineClip, first: number, rate: number) {
  const from = Math.max(0, first - inner.start)
  const to = Math.min(inner.duration, first + whole.duration * rate - inner.start)
  if (to - from < UNSEEN_S) return []
  const isWhole = from === 0 && isSameTime(to, inner.duration)
  const piece = playedAsFast(isWhole ? inner : pieceOf(inner, from, to, inner.id), rate)
  return [{ ...piece, start: whole.start + (inner.start + from - first) / rate }]
}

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
  return story
    .flatMap((one) => shownBy(clip, one, range.in, rate))
    .flatMap((one) => picturesOf(one, scenes, level + 1))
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
