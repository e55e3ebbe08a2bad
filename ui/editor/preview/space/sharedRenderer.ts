import { SceneRenderer } from '@/ui/render/space'

let renderer: SceneRenderer | null | undefined

/** One graphics context for all rooms. */
export function sharedRenderer(): SceneRenderer | null {
  if (renderer?.isLost) renderer = undefined
  if (renderer === undefined)
    try {
      renderer = new SceneRenderer(document.createElement('canvas'))
    } catch (error) {
      console.warn('[PreviewPanel] 3D layers need WebGL:', error)
      renderer = null
    }
  return renderer
}
