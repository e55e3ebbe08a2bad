import type { EditorContextValue } from '@/ui/editor/state'
import { keyframeTimes } from '../snapping'

const MARKER_GAP = 0.0001
const KEYFRAME_GAP = 0.01

export function nextTime(
  times: readonly number[],
  from: number,
  direction: 1 | -1,
  gap: number,
): number | null {
  const ahead = times.filter((time) => (direction > 0 ? time > from + gap : time < from - gap))
  if (!ahead.length) return null
  return direction > 0 ? Math.min(...ahead) : Math.max(...ahead)
}

function jump({ playhead }: EditorContextValue, times: readonly number[], direction: 1 | -1, gap: number) {
  const time = nextTime(times, playhead.getTime(), direction, gap)
  if (time !== null) playhead.seek(time)
}

export const jumpToMarker = (editor: EditorContextValue, direction: 1 | -1) =>
  jump(
    editor,
    editor.getState().markers.map((marker) => marker.time),
    direction,
    MARKER_GAP,
  )

export const jumpToKeyframe = (editor: EditorContextValue, direction: 1 | -1) =>
  jump(editor, keyframeTimes(editor.getState().tracks), direction, KEYFRAME_GAP)
