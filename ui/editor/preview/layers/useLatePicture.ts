import { useLayoutEffect, useRef } from 'react'
import type { DrawingStage, LatePicture } from '../frames/latePictures'
import { usePreviewScope } from '../panel/previewScope'

/** Signs a layer up as one that draws late. `prepare` always sees the layer's latest properties. */
export function useLatePicture(
  clipId: string,
  prepare: LatePicture['prepare'],
  stage: DrawingStage = 'picture',
) {
  const { late } = usePreviewScope()
  const latest = useRef(prepare)
  useLayoutEffect(() => {
    latest.current = prepare
  })
  useLayoutEffect(() => late.add({ clipId, stage, prepare: () => latest.current() }), [late, clipId, stage])
}
