import { generateId } from '@/common/basics'
import { captionTitle, oneAtATime, type ReadCaption } from '@/common/captions'
import type { EditorAction } from '@/common/editing'
import { type EditorState, emptyTrack, type TimelineClip } from '@/common/project'

/** Lays captions on a track of their own, in front of everything else, each at its time. */
export function captionClipActions(
  { tracks }: Pick<EditorState, 'tracks'>,
  captions: readonly ReadCaption[],
): EditorAction[] {
  const count = tracks.filter(({ name }) => /^untertitel\b/i.test(name)).length
  const name = count > 0 ? `Untertitel ${count + 1}` : 'Untertitel'
  const track = emptyTrack({ id: generateId('text_sub'), name, type: 'text' })
  const clips = oneAtATime(captions).map(
    ({ start, end, text, words }, index): TimelineClip => ({
      id: generateId(`caption_${index}`),
      type: 'text',
      title: captionTitle(text.replaceAll('\n', ' ')),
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
