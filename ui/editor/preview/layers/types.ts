import type { ComponentType } from 'react'
import type { ActiveClip } from '@/common/timeline'
import type { Scene } from './scene'
import type { ClipLayerStyle } from './style'

export interface LayerProps {
  clip: ActiveClip
  style: ClipLayerStyle
  scene: Scene
  /** What the clip's expressions add to its properties now. */
  offsets?: Readonly<Record<string, number>>
  /** Where the clip's file lies; none for clips that show no file or whose file is missing. */
  address: string | null
}

export interface LayerKind {
  applies(clip: ActiveClip, address: string | null): boolean
  /** Draws the clip's effects itself, or has none. */
  hasOwnEffects?: boolean
  Layer: ComponentType<LayerProps>
}
