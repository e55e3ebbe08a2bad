import { type EditorState, isMainTrack, type TimelineClip } from '@/common/project'

/** The ending follows the last clip of its film: nobody has changed it. */
function isFollowing(clip: TimelineClip, before: readonly TimelineClip[]): boolean {
  const old = clip.isEnding && before.find(({ id }) => id === clip.id)
  if (!old) return false
  const { start: _, ...same } = clip
  return Object.entries(same).every(([name, value]) => old[name as keyof TimelineClip] === value)
}

/** A clip that somebody has changed belongs to no run any more: runs change only what is still theirs. */
export function withoutRunMarks(before: EditorState, after: EditorState): EditorState {
  if (after.tracks === before.tracks) return after
  const isMarked = ({ runId }: TimelineClip) => runId !== undefined
  const changed = after.tracks.filter((track) => !before.tracks.includes(track) && track.clips.some(isMarked))
  if (changed.length === 0) return after
  const old = before.tracks.flatMap(({ clips }) => clips)
  const untouched = new Set(old)
  const tracks = after.tracks.map((track) => {
    if (!changed.includes(track)) return track
    const clips = track.clips.map((clip) => {
      if (!isMarked(clip) || untouched.has(clip)) return clip
      if (isMainTrack(track) && isFollowing(clip, old)) return clip
      const { runId: _, ...own } = clip
      return own
    })
    return { ...track, clips }
  })
  return { ...after, tracks }
}
