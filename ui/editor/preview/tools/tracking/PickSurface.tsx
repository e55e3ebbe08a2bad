/*
 * Turns one click on the preview into the choice of the clip that shall follow something. The
 * press is moved to corner coordinates, `clipAt` looks for a clip there, and a hit is selected and
 * then stored as the target of the tracking. A miss only shows a note, and the surface stays open
 * for another click.
 */
import type { Point } from '@/common/project'
import { endTracking, isKeptFromTools } from '@/ui/editor/commands'
import { useEditor } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { usePreviewScope } from '../../panel/previewScope'
import { clipAt } from '../boxes'
import { HandSurface, type HandToolProps } from '../handwork/HandTool'

/** Takes the next click as the clip that shall follow something. */
export function PickSurface({ clips, canvas, scale, pan }: HandToolProps) {
  const editor = useEditor()
  const { dispatch } = editor
  const { elements } = usePreviewScope()
  function press({ x, y }: Point) {
    // Presses count from the middle of the canvas: with a width of 1920, x = -960 becomes 0.
    const point = { x: x + canvas.width / 2, y: y + canvas.height / 2 }
    const clip = clipAt(point, clips, elements, canvas)
    if (!clip) return globalToast.info('Hier liegt kein Clip.')
    if (isKeptFromTools(editor, clip)) return
    dispatch({ type: 'SELECT_CLIP', payload: clip.id })
    dispatch({ type: 'SET_TRACK_TARGET_CLIP', payload: { clipId: clip.id } })
  }
  return (
    <HandSurface
      {...{ canvas, scale, pan }}
      testId="pick-object"
      className="cursor-pointer"
      hint="Klicke auf den Clip, der folgen soll"
      onLeave={() => endTracking(editor)}
      doneLabel="Abbrechen"
      onPress={press}
    />
  )
}
