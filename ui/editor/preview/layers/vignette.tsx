import { clipCropInsets, cropInsetsInBox } from '@/common/geometry'
import type { ActiveClip } from '@/common/timeline'
import { vignetteOf } from '@/ui/render/looks'
import { usePreviewScope } from '../panel/previewScope'
import { wholePictureSize } from './pictureSize'
import type { Scene } from './scene'

/** Darkens the edges of what is seen of a clip's picture. */
export function Vignette({ clip, scene }: { clip: ActiveClip; scene: Scene }) {
  const { elements } = usePreviewScope()
  const strength = vignetteOf(clip)
  if (!strength) return null
  const picture = wholePictureSize(clip, elements)
  const crop = clip.id !== scene.uncroppedClipId && clipCropInsets(clip.props ?? {}, picture, scene)
  const insets =
    crop || cropInsetsInBox(0, 0, 0, 0, picture?.width, picture?.height, scene.width, scene.height)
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
