import type { LayerKind } from '../layers/types'
import { MODEL_SHARE } from './placement'
import { SpaceStage } from './SpaceStage'

/** A model that shares no room with others. */
export const modelLayer: LayerKind = {
  applies: ({ type }) => type === '3dModel',
  Layer({ clip, scene, style: { filter, clipPath, transform } }) {
    const side = Math.min(scene.width, scene.height) * MODEL_SHARE
    return (
      <>
        {/* Tells the tools of the preview where the model stands. */}
        <div style={{ width: side, height: side, transform }} />
        {!scene.composited?.has(clip.layerKey) && (
          <div className="absolute inset-0" style={{ filter, clipPath }}>
            <SpaceStage clips={[clip]} scene={scene} />
          </div>
        )}
      </>
    )
  },
}
