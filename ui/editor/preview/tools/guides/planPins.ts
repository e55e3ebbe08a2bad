import type { EditorAction } from '@/common/editing'
import { canvasOf, type EditorState, hasPlace, mediumOf, type TimelineClip } from '@/common/project'
import { meantWith, planPin, type ResponsivePin } from '@/ui/editor/kit'
import { clipBounds } from '../clipBounds'

/** Holds a clip, and all others that are chosen with it, at a place of the picture. */
export function planPins(
  state: EditorState,
  shown: TimelineClip,
  pin: ResponsivePin,
  time: number,
): EditorAction[] {
  const canvas = canvasOf(state)
  return meantWith(state, shown, hasPlace).flatMap((clip) => {
    const medium = mediumOf(clip, state.media)
    return planPin(clip, pin, clipBounds(clip, medium, canvas), canvas, time, medium)
  })
}
