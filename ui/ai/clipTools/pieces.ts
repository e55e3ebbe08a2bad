import type { TimelineClip, TimelineTrack } from '@/common/project'

/** What cuts, inserts and lifts add to a clip's id; its sound on a track of its own is no piece of it. */
const CUT = /^(_(?!audio(_|$))[a-z]+)+$/i

/** What became of a clip while something was made for it: itself, its pieces, or nothing. */
export function piecesOf(tracks: readonly TimelineTrack[], clipId: string): TimelineClip[] {
  const clips = tracks.flatMap((track) => track.clips)
  const own = clips.filter(({ id }) => id === clipId)
  return own.length > 0
    ? own
    : clips.filter(({ id }) => id.startsWith(clipId) && CUT.test(id.slice(clipId.length)))
}
