/*
 * Creates a WebGL renderer on the first request and keeps it for later callers until its context
 * is lost.
 */
import { mayFail } from '@/common/basics'
import { SceneRenderer } from '@/ui/render/space'

/**
 * Undefined means not yet tried; null is a failed try, which isn't repeated.
 */
let renderer: SceneRenderer | null | undefined

/** One graphics context for all rooms. */
export function sharedRenderer(): SceneRenderer | null {
  if (renderer?.isLost) renderer = undefined
  if (renderer === undefined)
    renderer = mayFail(
      '[PreviewPanel] 3D layers need WebGL:',
      () => new SceneRenderer(document.createElement('canvas')),
    )
  return renderer
}
