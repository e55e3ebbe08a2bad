import { type EditorState, holdsSounds, trackEnd } from '@/common/project'

type Tracks = Pick<EditorState, 'tracks'>

/** Where the last picture or title ends; 0 without any. */
export const picturesEnd = ({ tracks }: Tracks): number =>
  Math.max(0, ...tracks.filter((track) => !holdsSounds(track)).map(trackEnd))

const soundsEnd = ({ tracks }: Tracks): number => Math.max(0, ...tracks.filter(holdsSounds).map(trackEnd))

/** So long a sound may fade away over black. */
export const UNNOTICED_S = 0.5

/** How long the film is black at its end while sounds go on. */
function blackTail(film: Tracks): number {
  const end = picturesEnd(film)
  return end > 0 ? Math.max(0, soundsEnd(film) - end) : 0
}

/** Told when changes leave sounds alone at the end of the film. */
export const tailWarnings = (before: Tracks, after: Tracks): string[] =>
  blackTail(after) > Math.max(blackTail(before), UNNOTICED_S)
    ? [
        `the last picture ends at ${picturesEnd(after)}s, sounds go on until ${soundsEnd(after)}s over black — trim_clip them to end with the picture, unless the user wants that`,
      ]
    : []
