import { clipCropInsets, cropInsetsInBox, type Insets, type Size } from '@/common/geometry'
import type { ActiveClip } from '@/common/timeline'
import { vignetteOf } from '@/ui/render/looks'
import { usePreviewScope } from '../panel/previewScope'
import { wholePictureSize } from './pictureSize'
import type { Scene } from './scene'

/** Percent of the frame around what is seen of a clip's picture. */
function insetsOf(clip: ActiveClip, scene: Scene, picture: Size | null): Insets {
  const crop = clip.id !== scene.uncroppedClipId && clipCropInsets(clip.props ?? {}, picture, scene)
  return crop || cropInsetsInBox(0, 0, 0, 0, picture?.width, picture?.height, scene.width, scene.height)
}

/** Darkens the edges of what is seen of a clip's picture. */
export function Vignette({ clip, scene }: { clip: ActiveClip; scene: Scene }) {
  const { elements } = usePreviewScope()
  const strength = vignetteOf(clip)
  if (!strength) return null
  const insets = insetsOf(clip, scene, wholePictureSize(clip, elements))
  return (
    <div
      className="pointer-events-none absolute"
      style={{
        inset: insets.map((side) => `${side}%`).join(' '),
        boxShadow: `inset 0 0 ${2 * strength}px ${strength}px rgb(0 0 0 / ${strength}%)`,
      }}
    />
  )
}

/** The same on a canvas that shows the clip's frame. */
export function drawVignette(
  context: CanvasRenderingContext2D,
  clip: ActiveClip,
  scene: Scene,
  picture: Size | null,
) {
  const strength = vignetteOf(clip)
  if (!strength) return
  const { width, height } = context.canvas
  const [top, right, bottom, left] = insetsOf(clip, scene, picture).map((side) => side / 100) as Insets
  const [x, y, wide, high] = [
    left * width,
    top * height,
    (1 - left - right) * width,
    (1 - top - bottom) * height,
  ]
  const edge = (strength * width) / scene.width
  context.save()
  context.resetTransform()
  context.filter = 'none'
  context.beginPath()
  context.rect(x, y, wide, high)
  context.clip()
  // Only the shadow of a frame around the picture is seen; that itself lies beside the canvas.
  context.shadowColor = `rgb(0 0 0 / ${strength}%)`
  context.shadowBlur = 2 * edge
  context.shadowOffsetX = 3 * width
  context.beginPath()
  context.rect(-3.5 * width, -height, 2 * width, 3 * height)
  context.rect(x + edge - 3 * width, y + edge, Math.max(0, wide - 2 * edge), Math.max(0, high - 2 * edge))
  context.fill('evenodd')
  context.restore()
}
