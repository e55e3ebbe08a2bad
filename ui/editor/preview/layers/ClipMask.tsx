import type { ReactNode } from 'react'
import { clipTimeOf, heldTextAt, transformText } from '@/common/layout'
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

function shortHash(text: string): string {
  let hash = 0
  for (let i = 0; i < text.length; i++) hash = (hash * 31 + text.charCodeAt(i)) | 0
  return (hash >>> 0).toString(36)
}

interface ClipMaskProps {
  clip: ActiveClip
  scene: Scene
  transform: string
  children: ReactNode
}

/** Shows of a layer what the clip's masks let through. Its box is always there, so that a first mask reloads nothing. */
export function ClipMask({ clip, scene, transform, children }: ClipMaskProps) {
  const mask = maskOf(clip, scene)
  const held = heldTextAt(clip, scene)
  const place = transformText([{ move: [held.x, held.y] }, { other: inPixels(transform, scene) }])
  // A changed mask is seen only under another name.
  const id = `mask-${clip.layerKey.replace(/[^\w-]/g, '_')}-${mask && shortHash(JSON.stringify(mask))}`
  return (
    <div
      data-mask-box=""
      className="absolute inset-0 flex items-center justify-center"
      style={mask ? { maskImage: `url(#${id})` } : undefined}
    >
      {mask && <ClipMaskDefs id={id} size={scene} transform={place} {...mask} />}
      {children}
    </div>
  )
}
