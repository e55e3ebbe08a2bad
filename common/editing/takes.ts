import { type EditorState, playsSame, type TimelineClip, takeOf } from '@/common/project'
import { clipWindow } from '@/common/timeline'
import type { OpenProject } from './openProject'
import { heldClips } from './ops/locks'
import { piecesOf } from './pieces'
import { actionWith } from './reducer/table'

/** Seconds by which a clip's file begins later in the take than the one that it played before. */
function beginsLater(was: TimelineClip, now: TimelineClip): number {
  const [before, after] = [clipWindow(was), clipWindow(now)]
  if (!before || !after || was.mediaId === now.mediaId) return 0
  // One that is as long as before was moved at most, any other trimmed where it lies.
  const cutOff = now.duration === was.duration ? 0 : now.start - was.start
  return before.start + (cutOff * (before.end - before.start)) / was.duration - after.start
}

/**
 * What still shows the take that a clip showed when work on it began, and how much later each one's file begins by now:
 * a sharper or shorter one may have come meanwhile.
 */
export const piecesOfTake = ({ tracks, media }: Pick<EditorState, 'media' | 'tracks'>, was: TimelineClip) =>
  piecesOf(tracks, was.id)
    .filter((clip) => takeOf(clip) === takeOf(was))
    // A medium can have got another file.
    .filter((clip) => clip.mediaId !== was.mediaId || playsSame(media, was, clip))
    .map((clip) => ({ clip, later: beginsLater(was, clip) }))

/** Has a clip keep what was found in its film, at the seconds at which its file shows that by now. */
export function keepFound(
  project: OpenProject,
  was: TimelineClip,
  property: string,
  label: string,
  value: (clip: TimelineClip, placed: (time: number) => number) => unknown,
): void {
  const state = project.state()
  const pieces = piecesOfTake(state, was)
  if (pieces.length === 0) throw new Error('Der Clip wurde inzwischen gelöscht oder zeigt etwas anderes.')
  const held = heldClips(state.tracks)
  if (pieces.every(({ clip }) => held.has(clip.id))) throw new Error('Der Clip ist inzwischen gesperrt.')
  const actions = pieces.map(({ clip, later }) =>
    actionWith('UPDATE_CLIP_PROPS', {
      clipId: clip.id,
      property,
      value: value(clip, (time) => time - later),
    }),
  )
  project.apply(actions, { label })
}
