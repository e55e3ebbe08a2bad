import type { Size } from '@/common/geometry'
import { pathBox, shapeOf } from '@/common/graphics'
import { drawnPicture, wholePictureOf } from '@/common/layout'
import { canvasOf, type EditorState, mediumOf, type TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useEditorSelector } from '@/ui/editor/state'
import { shapeToPathData } from '@/ui/render/shapes'

const sized = (size: Partial<Size> | undefined): Size | null =>
  size?.width && size.height ? { width: size.width, height: size.height } : null

export const useCanvasSize = (): Size => useEditorSelector(canvasOf, shallowEqual)

/** Size of what can be cropped: a picture that fills the frame has the frame's. */
export function sourceSizeOf(state: EditorState, clip: TimelineClip): Size {
  return wholePictureOf(clip, sized(mediumOf(clip, state.media))) ?? canvasOf(state)
}

export const useSourceSize = (clip: TimelineClip): Size =>
  useEditorSelector((state) => sourceSizeOf(state, clip), shallowEqual)

/** A clip's picture as it lies in the frame before it is scaled; of a shape, the square around it. */
export function drawnPictureOf(state: EditorState, clip: TimelineClip): Size {
  const frame = canvasOf(state)
  if (clip.type === 'shape') {
    const { width, height } = pathBox(shapeToPathData(shapeOf(clip)))
    const side = Math.max(width, height)
    return { width: side, height: side }
  }
  return drawnPicture(clip, sized(mediumOf(clip, state.media)) ?? frame, frame)
}
