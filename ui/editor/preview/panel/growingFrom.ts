import type { CSSProperties } from 'react'
import { type LayoutScene, middleAt, placementOf } from '@/common/layout'
import { showsMedium } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import type { PictureMove } from '@/ui/render/transitions'

/** In a transition a name or small picture grows where it stands: from the frame's middle it would fly out of that. */
export function growingFrom(
  clip: ActiveClip,
  scene: LayoutScene,
  { transform }: PictureMove,
): Pick<CSSProperties, 'transformOrigin'> {
  const isSmall = !showsMedium(clip) || placementOf(clip).scale < 100
  if (!isSmall || !transform?.startsWith('scale')) return {}
  const { x, y } = middleAt(clip, scene)
  return { transformOrigin: `calc(50% + ${x}px) calc(50% + ${y}px)` }
}
