/*
 * Picks the component that draws a clip from LAYER_KINDS, by the clip and its address.
 */
import type { ActiveClip } from '@/common/timeline'
import { usePreviewScope } from '../panel/preview-scope'
import { FallbackCard } from './fallback'
import { LAYER_KINDS } from './kinds'
import type { Scene } from './scene'
import { clipLayerStyle } from './style'

/** Draws one clip, without the frame-sized wrapper that orders and blends it. */
export function ClipLayer({ clip, scene }: { clip: ActiveClip; scene: Scene }) {
  const { addressOf } = usePreviewScope()
  const address = addressOf(clip)
  // The first kind that applies wins, so the list's order decides; a clip that none takes gets the
  // fallback card.
  const { Layer } = LAYER_KINDS.find((kind) => kind.applies(clip, address)) ?? { Layer: FallbackCard }
  return <Layer clip={clip} style={clipLayerStyle(clip, scene)} scene={scene} address={address} />
}
