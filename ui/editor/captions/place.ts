import { generateId } from '@/common/basics'
import { captionTitle, newCaptionTrack, oneAtATime, type ReadCaption } from '@/common/captions'
import type { EditorAction } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'

/** Lays captions on a track of their own, in front of everything else, each at its time. */
export function captionClipActions(
  { tracks }: Pick<EditorState, 'tracks'>,
  captions: readonly ReadCaption[],
): EditorAction[] {
  const track = newCaptionTrack(tracks)
  const clips = oneAtATime(captions).map(
    ({ start, end, text, words }, index): TimelineClip => ({
      id: generateId(`caption_${index}`),
      type: 'text',
      title: captionTitle(text),
      start,
      duration: end - start,
      captionData: { text, ...(words && { words }) },
      props: { opacity: 100 },
    }),
  )
  const last = clips.pop()
  const place: EditorAction = { type: 'ADD_TRACK', payload: { track: { ...track, clips }, position: 0 } }
  // Adding a clip makes the film long enough for it; adding a track doesn't.
  return last ? [place, { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip: last } }] : []
}
