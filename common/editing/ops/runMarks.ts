import type { EditorState, TimelineClip } from '@/common/project'

/** A clip that somebody has changed belongs to no run any more: runs change only what is still theirs. */
export function withoutRunMarks(before: EditorState, after: EditorState): EditorState {
  if (after.tracks === before.tracks) return after
  const isMarked = ({ runId }: TimelineClip) => runId !== undefined
  const changed = after.tracks.filter((track) => !before.tracks.includes(track) && track.clips.some(isMarked))
  if (changed.length === 0) return after
  const untouched = new Set(before.tracks.flatMap(({ clips }) => clips))
  const tracks = after.tracks.map((track) => {
    if (!changed.includes(track)) return track
    const clips = track.clips.map((clip) => {
      if (!isMarked(clip) || untouched.has(clip)) return clip
      const { runId: _, ...own } = clip
      return own
    })
    return { ...track, clips }
  })
  return { ...after, tracks }
}
