import { useEffectEvent, useLayoutEffect } from 'react'
import type { DrawingStage, LatePicture } from '../frames/latePictures'
import { usePreviewScope } from '../panel/previewScope'

/** Signs a layer up as one that draws late. `prepare` always sees the layer's latest properties. */
export function useLatePicture(
  clipId: string,
  prepare: LatePicture['prepare'],
  stage: DrawingStage = 'picture',
) {
  const { late } = usePreviewScope()
  const prepareNow = useEffectEvent(prepare)
  useLayoutEffect(() => late.add({ clipId, stage, prepare: () => prepareNow() }), [late, clipId, stage])
}
