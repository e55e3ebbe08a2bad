import { allClips, type EditorAction } from '@/common/editing'
import { type EditorState, isMainTrack, SAME_TIME_S, type TimelineClip } from '@/common/project'
import { textsOf } from '@/common/text'
import type { ProjectWork } from '@/making/world/projects'
import type { Cut } from './laying'

const pieceOf = (clip: TimelineClip) =>
  JSON.stringify([clip.start, clip.duration, clip.mediaId, clip.inPoint, clip.outPoint, textsOf(clip)])

const edgesOf = ({ duration, inPoint, outPoint }: TimelineClip) =>
  JSON.stringify([duration, inPoint, outPoint])

/**
 * Tells the clips whose edges are a run's: also those that it has laid as somebody had made them before, where nobody has
 * moved them since.
 */
export function withEdgesOfRun({ runId, done }: { runId: string; done: Pick<ProjectWork, 'changes'> }) {
  const laid = new Map<string, string>()
  const taken = new Set<string>()
  for (const { type, payload } of done.changes) {
    const { clip, clipIds = [] } = payload as { clip: TimelineClip; clipIds?: string[] }
    if (type === 'DELETE_SELECTED_CLIPS') for (const id of clipIds) taken.add(id)
    // Another film only lies elsewhere now.
    else if (type === 'ADD_CLIP_TO_TRACK' && !taken.has(clip.id)) laid.set(clip.id, edgesOf(clip))
  }
  return (clip: TimelineClip) => !clip.locked && (clip.runId === runId || laid.get(clip.id) === edgesOf(clip))
}

/** Leaves out what was worked out for clips that somebody has moved, cut or deleted meanwhile. */
export function stillFitting(
  actions: readonly EditorAction[],
  before: Pick<EditorState, 'tracks'>,
  now: Pick<EditorState, 'tracks'>,
): EditorAction[] {
  const pieces = ({ tracks }: typeof now) =>
    new Map(tracks.flatMap(({ clips }) => clips.map((clip) => [clip.id, pieceOf(clip)])))
  const [old, current] = [pieces(before), pieces(now)]
  return actions.filter(({ payload }) => {
    const clipId = (payload as { clipId?: string } | null)?.clipId
    return !clipId || old.get(clipId) === current.get(clipId)
  })
}

/** What lies from one time to another: the film there is no matter of those beside it. */
export const filmWithin = (
  film: EditorState,
  { begins = 0, ends = Number.POSITIVE_INFINITY }: Pick<Cut['lowering'], 'begins' | 'ends'>,
): EditorState => ({
  ...film,
  tracks: film.tracks.map((track) => ({
    ...track,
    clips: track.clips.filter(({ start }) => start > begins - SAME_TIME_S && start < ends - SAME_TIME_S),
  })),
})

/** The film that a run has made, where that lies behind another one. */
export function filmOfRun(film: EditorState, run: string): EditorState {
  const startOf = (tracks: EditorState['tracks']) =>
    Math.min(...allClips(tracks).flatMap(({ runId, start }) => (runId === run ? start : [])))
  const begins = startOf(film.tracks.filter(isMainTrack))
  // Who has laid captions over all of a film means all of it.
  return begins < startOf(film.tracks) + SAME_TIME_S ? filmWithin(film, { begins }) : film
}
