import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'
import { findClip, mapKeeping, withClips } from './find'
import { carryOver, type Replacements } from './links'

/** Puts other clips in the place of some, and lets whatever named the old ones name the new. */
export function replaceClips(
  state: EditorState,
  piecesOf: (clip: TimelineClip, track: TimelineTrack) => TimelineClip[] | undefined,
): EditorState {
  const replaced: Replacements = new Map()
  /** Of a caption that an insert has parted, one half is called like a piece of the other. */
  const alone = (piece: TimelineClip): TimelineClip =>
    findClip(state.tracks, piece.id) ? alone({ ...piece, id: `${piece.id}_b` }) : piece
  const tracks = mapKeeping(state.tracks, (track) => {
    let changed = false
    const clips = (track.clips ?? []).flatMap((clip) => {
      const pieces = piecesOf(clip, track)?.map((piece) => (piece.id === clip.id ? piece : alone(piece)))
      if (!pieces) return [clip]
      changed = true
      if (pieces.length !== 1 || pieces[0]!.id !== clip.id) replaced.set(clip.id, pieces)
      return pieces
    })
    return changed ? withClips(track, clips) : track
  })
  return tracks === state.tracks ? state : carryOver({ ...state, tracks }, replaced)
}

/** Puts one clip in the place of the first of several; sounds, parents and mattes of all of them are its own now. */
export function replaceByOne(
  state: EditorState,
  clips: readonly TimelineClip[],
  one: TimelineClip,
): EditorState {
  const [first] = clips
  const gone = new Set(clips)
  const tracks = mapKeeping(state.tracks, (track) =>
    track.clips.some((clip) => gone.has(clip))
      ? withClips(
          track,
          track.clips.flatMap((clip) => (clip === first ? [one] : gone.has(clip) ? [] : [clip])),
        )
      : track,
  )
  return carryOver({ ...state, tracks }, new Map(clips.map(({ id }) => [id, [one]])))
}
