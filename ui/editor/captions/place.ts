import { generateId } from '@/common/basics'
import {
  captionsOn,
  captionTitle,
  isAtTop,
  newCaptionTrack,
  oneAtATime,
  type ReadCaption,
} from '@/common/captions'
import { type EditorAction, endOfPictures } from '@/common/editing'
import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'

const HOUR_S = 3600

/** Subtitlers count as reels of film do, whose first picture is at 01:00:00: without these hours where some would lie behind the film. */
function fromFilmStart(film: Pick<EditorState, 'tracks'>, captions: readonly ReadCaption[]): ReadCaption[] {
  const end = endOfPictures(film)
  const starts = captions.map(({ start }) => start)
  const isBehind = end > 0 && starts.some((start) => start >= end)
  const early = isBehind ? Math.floor(Math.min(...starts) / HOUR_S) * HOUR_S : 0
  return captions.map((caption) => ({ ...caption, start: caption.start - early, end: caption.end - early }))
}

/** Lays captions on a track of their own, in front of everything else, each at its time; none that are there. Beside others they stand at the top, if nothing does. */
export function captionClipActions(
  film: Pick<EditorState, 'tracks'>,
  captions: readonly ReadCaption[],
  language?: string,
): EditorAction[] {
  const others = film.tracks.filter(({ hidden }) => !hidden).flatMap(captionsOn)
  // Those of files stand below each other, those of the program where they were put.
  const beside = others.some((one) => isAtTop(one) && !one.captionData) ? 'center' : 'top'
  const track = newCaptionTrack(film.tracks)
  const clips = oneAtATime(fromFilmStart(film, captions)).map(
    (
      { start, end, text, words, position = others.length > 0 ? beside : undefined },
      index,
    ): TimelineClip => ({
      id: generateId(`caption_${index}`),
      type: 'text',
      title: captionTitle(text),
      start,
      duration: end - start,
      captionData: {
        text,
        ...(words && { words }),
        ...(position && { style: { position } }),
        ...(language && { language }),
      },
      props: { opacity: 100 },
    }),
  )
  const isSame = (one: TimelineClip) => (other: TimelineClip) =>
    one.start === other.start &&
    one.duration === other.duration &&
    one.captionData?.text === other.captionData?.text
  const isThere = ({ clips: old }: TimelineTrack) => clips.every((one) => old.some(isSame(one)))
  if (film.tracks.some(isThere)) return []
  const last = clips.pop()
  const place: EditorAction = { type: 'ADD_TRACK', payload: { track: { ...track, clips }, position: 0 } }
  // Adding a clip makes the film long enough for it; adding a track doesn't.
  return last ? [place, { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip: last } }] : []
}
