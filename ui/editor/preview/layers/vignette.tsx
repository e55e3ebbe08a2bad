import { clipCropInsets, cropInsetsInBox, finerThanHd, type Insets, type Size } from '@/common/geometry'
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

const OPAQUE_FILE = /\.jpe?g$/i

/** Whether something below a clip may be seen through its picture: a logo, or what was cut out of its ground. */
const mayBeClear = ({ type, mediaItem }: ActiveClip, isReshaped: boolean) =>
  isReshaped ||
  (type === 'video' ? mediaItem?.traits?.hasAlpha === true : !OPAQUE_FILE.test(mediaItem?.name ?? ''))

/** The filter that darkens only what is there of such a picture; it takes the place of the shade over all others. */
export const vignetteFilter = (clip: ActiveClip, isReshaped: boolean) =>
  vignetteOf(clip) && mayBeClear(clip, isReshaped) ? `url(#${filterIdOf(clip)})` : ''
const filterIdOf = ({ layerKey }: ActiveClip) => `vignette-${layerKey.replace(/[^\w-]/g, '_')}`

interface VignetteProps {
  clip: ActiveClip
  scene: Scene
  isReshaped: boolean
}

/** Darkens the edges of what is seen of a clip's picture. */
export function Vignette({ clip, scene, isReshaped }: VignetteProps) {
  const { elements } = usePreviewScope()
  const strength = vignetteOf(clip)
  if (!strength) return null
  const insets = insetsOf(clip, scene, wholePictureSize(clip, elements))
  const edge = strength * finerThanHd(scene)
  if (mayBeClear(clip, isReshaped)) {
    const [top, right, bottom, left] = insets.map((side) => side / 100) as Insets
    const middle = {
      x: left * scene.width + edge,
      y: top * scene.height + edge,
      width: Math.max(0, (1 - left - right) * scene.width - 2 * edge),
      height: Math.max(0, (1 - top - bottom) * scene.height - 2 * edge),
    }
    return (
      <svg aria-hidden="true" width="0" height="0" className="absolute">
        <filter id={filterIdOf(clip)} x="0" y="0" width="1" height="1" colorInterpolationFilters="sRGB">
          <feFlood {...middle} />
          <feGaussianBlur x={0} y={0} width={scene.width} height={scene.height} stdDeviation={edge} />
          <feComposite in="SourceAlpha" operator="out" />
          <feColorMatrix
            values={`0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 0 0 ${strength / 100} 0`}
            result="shade"
          />
          <feMerge>
            <feMergeNode in="SourceGraphic" />
            <feMergeNode in="shade" />
          </feMerge>
        </filter>
      </svg>
    )
  }
  return (
    <div
      className="pointer-events-none absolute"
      style={{
        inset: insets.map((side) => `${side}%`).join(' '),
        boxShadow: `inset 0 0 ${2 * edge}px ${edge}px rgb(0 0 0 / ${strength}%)`,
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
  const edge = (strength * finerThanHd(scene) * width) / scene.width
  context.save()
  context.resetTransform()
  context.filter = 'none'
  context.beginPath()
  context.rect(x, y, wide, high)
  context.clip()
  context.globalCompositeOperation = 'source-atop'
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
