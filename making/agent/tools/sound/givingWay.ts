import type { EditorAction } from '@/common/editing'
import type { PropsPatch, TimelineClip } from '@/common/project'

/** Whether its volume was drawn for it to be low under speech, which it no longer hears by itself then. */
export const isDrawnLow = ({ props, keyframes }: TimelineClip) =>
  props?.duckAmount === 0 && Boolean(keyframes?.volume?.length)

/** Music that hears by itself who speaks, in place of a volume that was drawn for it. */
export function givingWay(clip: TimelineClip, props: PropsPatch = { duckAmount: undefined }): EditorAction[] {
  const clipId = clip.id
  const drawn: EditorAction = {
    type: 'SET_KEYFRAMES',
    payload: { clipId, property: 'volume', keyframes: [] },
  }
  return [...(isDrawnLow(clip) ? [drawn] : []), { type: 'UPDATE_CLIP_PROPS', payload: { clipId, props } }]
}
