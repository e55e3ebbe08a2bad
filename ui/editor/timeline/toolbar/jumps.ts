import type { EditorAction } from '@/common/editing'
import { keyframeValueAt } from '@/common/keyframes'
import { clipEnd } from '@/common/project'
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

const KEYED: [property: string, fallback: number][] = [
  ['opacity', 100],
  ['scale', 100],
  ['rotation', 0],
  ['posX', 0],
  ['posY', 0],
]

/** Holds what the clip under the playhead shows now, as one step. */
export function addKeyframes(editor: EditorContextValue) {
  const { tracks, selectedClipId, fps } = editor.getState()
  const time = editor.playhead.getTime()
  const under = tracks.flatMap((track) =>
    track.clips.filter((clip) => clip.start <= time && time <= clipEnd(clip)),
  )
  const clip = under.find(({ id }) => id === selectedClipId) ?? under[0]
  if (!clip) return
  if (clip.id !== selectedClipId) editor.dispatch({ type: 'SELECT_CLIP', payload: clip.id })
  const local = time - clip.start
  const actions = KEYED.map(([property, fallback]): EditorAction => {
    const fixed = (clip.props?.[property] as number | undefined) ?? fallback
    const value = clip.keyframes?.[property]?.length
      ? keyframeValueAt(clip.keyframes, property, local, fixed)
      : fixed
    const keyframe = { time: local, value, easing: 'ease-in-out' as const }
    return { type: 'ADD_KEYFRAME', payload: { clipId: clip.id, property, keyframe, fps: fps || 30 } }
  })
  editor.apply(actions)
}
