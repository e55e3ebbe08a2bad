import type { ReactNode } from 'react'
import { fnv1aHash32 } from '@/common/hash'
import { clipTimeOf, heldTextAt, matrixOfText, transformText } from '@/common/layout'
import type { ActiveClip } from '@/common/timeline'
import { ClipMaskDefs, cuttingMasks, drawMasks, drawnShape, maskAtTime, shapeMaskOf } from '@/ui/render/masks'
import type { Scene } from './scene'
import { inPixels } from './style'

function maskOf(clip: ActiveClip, scene: Scene) {
  const time = clipTimeOf(clip)
  const masks = drawMasks(cuttingMasks(clip), scene, time)
  if (masks) return { masks }
  const simple = maskAtTime(shapeMaskOf(clip.props), clip.keyframes, time)
  const shape = simple.enabled && simple.type !== 'custom' ? drawnShape(simple, scene) : null
  return shape && { shape: { ...shape, isInverted: simple.invert } }
}

/** Shapes of a mask know no depth: a clip that comes nearer has them grow, one that is tilted has them narrower. */
function tiltOf(transform: string, scene: Scene): string | null {
  const matrix = matrixOfText(transform, scene)
  if (!matrix || (!matrix[3] && !matrix[7] && matrix[15] === 1)) return null
  const [x, y, away] = [matrix[12]!, matrix[13]!, matrix[15]!]
  const way = (column: number) => {
    const nearer = matrix[column + 3]! / away
    return [(matrix[column]! - x * nearer) / away, (matrix[column + 1]! - y * nearer) / away]
  }
  return `matrix(${[...way(0), ...way(4), x / away, y / away].join(', ')})`
}

interface ClipMaskProps {
  clip: ActiveClip
  scene: Scene
  transform: string
  /** Whether a layer that is tilted can take the mask itself, and so tilts it along. */
  takesMask?: boolean
  children(cut: { maskImage?: string }): ReactNode
}

/** Shows of a layer what the clip's masks let through. Its box is always there, so that a first mask reloads nothing. */
export function ClipMask({ clip, scene, transform, takesMask, children }: ClipMaskProps) {
  const mask = maskOf(clip, scene)
  // A changed mask is seen only under another name.
  const id = `mask-${clip.layerKey.replace(/[^\w-]/g, '_')}-${mask && fnv1aHash32(JSON.stringify(mask)).toString(36)}`
  const tilt = mask && tiltOf(transform, scene)
  const isOnLayer = takesMask && tilt
  const place = () => {
    const { x, y } = heldTextAt(clip, scene)
    return transformText([{ move: [x, y] }, { other: tilt ?? inPixels(transform, scene) }])
  }
  const cut = mask ? { maskImage: `url(#${id})` } : {}
  return (
    <div
      data-mask-box=""
      className="absolute inset-0 flex items-center justify-center"
      style={isOnLayer ? undefined : cut}
    >
      {mask && <ClipMaskDefs id={id} size={scene} transform={isOnLayer ? 'none' : place()} {...mask} />}
      {children(isOnLayer ? cut : {})}
    </div>
  )
}
