import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  holdsLooks,
  holdsSounds,
  inTimeOrder,
  isDrawn,
  SAME_TIME_S,
  type TimelineClip,
} from '@/common/project'

type Film = Pick<EditorState, 'tracks'>

/** These stand over a picture, or over black where there is none. */
const OVER_BLACK = new Set<TimelineClip['type']>(['text', 'sticker', 'shape'])

const isShown = ({ disabled, guideLayer }: TimelineClip) => !disabled && !guideLayer

const picturesOf = ({ tracks }: Film) =>
  tracks
    .filter((track) => isDrawn(track) && !track.hidden)
    .flatMap(({ clips }) => clips.filter((clip) => !OVER_BLACK.has(clip.type) && isShown(clip)))

/** Where the last picture of a film ends. Credits over black and music may go on. */
export const endOfPictures = (film: Film): number => Math.max(0, ...picturesOf(film).map(clipEnd))

export interface BlackStretch {
  start: number
  end: number
  /** Whether nobody has laid anything there, such as a title or a sound of its own. */
  isEmpty: boolean
}

/** Where none of some clips lies before their last one. */
export function gapsBetween(clips: TimelineClip[]) {
  let reached = 0
  return inTimeOrder(clips).flatMap((clip) => {
    const gap = { start: reached, end: clip.start }
    reached = Math.max(reached, clipEnd(clip))
    return gap.end > gap.start + SAME_TIME_S ? gap : []
  })
}

/** Where a film shows no picture before its last one, however shortly. */
export function blackStretches(film: Film): BlackStretch[] {
  const stretches = gapsBetween(picturesOf(film))
  if (stretches.length === 0) return []
  const others = film.tracks
    .filter((track) => !holdsLooks(track) && !track.hidden)
    .flatMap((track) => track.clips.filter(isShown).map((clip) => ({ clip, isSound: holdsSounds(track) })))
  return stretches.map(({ start, end }) => {
    // A sound that comes from before or goes on behind belongs to the film, not to its black.
    const isLaidThere = ({ clip, isSound }: (typeof others)[number]) => {
      const [from, to] = [clip.start - start, clipEnd(clip) - end]
      return isSound
        ? from > -CUT_TOLERANCE_S && to < CUT_TOLERANCE_S
        : clip.start < end - SAME_TIME_S && clipEnd(clip) > start + SAME_TIME_S
    }
    return { start, end, isEmpty: !others.some(isLaidThere) }
  })
}
