import type { LayerKind } from '../layers/types'
import { SpaceStage } from './SpaceStage'

/** A model that shares no room with others. */
export const modelLayer: LayerKind = {
  applies: ({ type }) => type === '3dModel',
  Layer: ({ clip, scene, style: { filter, clipPath } }) =>
    !scene.composited?.has(clip.layerKey) && (
      <div className="absolute inset-0" style={{ filter, clipPath }}>
        <SpaceStage clips={[clip]} scene={scene} />
      </div>
    ),
}
