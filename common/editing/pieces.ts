import { type EditorState, isPieceOf, type TimelineClip, type TimelineTrack } from '@/common/project'
import { compositionOf } from './compositionOf'
import type { OpenProject } from './openProject'

/** What became of a clip while something was made for it: itself, its pieces, or nothing. */
export function piecesOf(tracks: readonly Pick<TimelineTrack, 'clips'>[], clipId: string): TimelineClip[] {
  const clips = tracks.flatMap((track) => track.clips)
  const own = clips.filter(({ id }) => id === clipId)
  return own.length > 0 ? own : clips.filter(({ id }) => isPieceOf(id, clipId))
}

const homeOf = ({ activeCompositionId, tracks, compositions }: EditorState, clipId: string) =>
  [{ id: activeCompositionId, tracks }, ...compositions].find(
    (composition) => piecesOf(composition.tracks, clipId).length > 0,
  )?.id

/** The project as the composition knows it in which a clip lies by now; of one that is gone, where it lay last. */
export function compositionWith(project: OpenProject, clipId: string): OpenProject {
  let home = project.state().activeCompositionId
  let inside = compositionOf(project, home)
  const now = () => {
    const found = homeOf(inside.state(), clipId) ?? home
    if (found !== home) inside = compositionOf(project, found)
    home = found
    return inside
  }
  return { ...inside, state: () => now().state(), apply: (...edit) => now().apply(...edit) }
}
