import type { Size } from '@/common/geometry'
import { wholePictureOf } from '@/common/layout'
import { canvasOf, type TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useEditorSelector } from '@/ui/editor/state'

const sized = (size: Partial<Size> | undefined): Size | null =>
  size?.width && size.height ? { width: size.width, height: size.height } : null

export const useCanvasSize = (): Size => useEditorSelector(canvasOf, shallowEqual)

export function useMediaSize({ mediaId }: TimelineClip): Size | null {
  return useEditorSelector(({ media }) => sized(media.find(({ id }) => id === mediaId)), shallowEqual)
}

/** Size of what can be cropped: a picture that fills the frame has the frame's. */
export function useSourceSize(clip: TimelineClip): Size {
  const canvas = useCanvasSize()
  const media = useMediaSize(clip)
  return wholePictureOf(clip, media) ?? canvas
}
