import { generateId } from '@/common/basics'
import { isForCaptions } from '@/common/captions'
import { type EditorAction, layClip } from '@/common/editing'
import { scaleInFrame } from '@/common/frame'
import {
  canvasOf,
  type EditorState,
  inSight,
  isOpenTrack,
  nextTrack,
  type TimelineClip,
  trackEnd,
} from '@/common/project'

const SECONDS = 5

/** A title that shows a font's name in that font, behind the texts that are there. */
export function fontTitleActions(state: EditorState, fontFamily: string, time: number): EditorAction[] {
  const found = inSight(state.tracks, state.shyMode).find(
    (track) => track.type === 'text' && isOpenTrack(track) && !isForCaptions(track),
  )
  const track = found ?? nextTrack(state.tracks, 'text')
  const clip: TimelineClip = {
    id: generateId('text'),
    type: 'text',
    title: fontFamily,
    start: Math.max(time, trackEnd(track)),
    duration: SECONDS,
    props: {
      text: fontFamily,
      fontFamily,
      fontSize: 72,
      fontWeight: 400,
      color: '#ffffff',
      backgroundColor: 'transparent',
      textAlign: 'center',
      x: 50,
      y: 50,
      shadowColor: '#000000',
      shadowBlur: 0,
      shadowOffsetX: 0,
      shadowOffsetY: 0,
      ...scaleInFrame({}, canvasOf(state)),
    },
  }
  return layClip({ track, isNew: !found, position: 0 }, clip)
}
