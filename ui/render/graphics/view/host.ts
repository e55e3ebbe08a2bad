import type { CompFrame } from '@/common/graphics'
import { cleared, type DrawCanvas } from '../canvas'
import { CanvasLayerCompositor, type SkippedLayer } from '../compose'
import { isForGl, renderOnGl } from '../gl/renderFrame'
import { disableGl, sharedGlCompositor } from '../gl/shared'

/** Owns the canvas that shows a composition, and chooses who draws each frame. */
export class LayerCompositorHost {
  private compositor: CanvasLayerCompositor | undefined

  constructor(readonly target: DrawCanvas) {
    // Whoever asks first decides where a canvas lives: on the card, frames from there need not come back.
    if (sharedGlCompositor()) target.getContext('2d')
    this.compositor = new CanvasLayerCompositor(target)
  }

  render(frame: CompFrame): SkippedLayer[] {
    if (!this.compositor) return []
    if (this.target.width !== frame.width) this.target.width = frame.width
    if (this.target.height !== frame.height) this.target.height = frame.height
    return this.renderOnCard(this.compositor, frame) ?? this.compositor.render(frame)
  }

  private renderOnCard(compositor: CanvasLayerCompositor, frame: CompFrame): SkippedLayer[] | null {
    const gl = isForGl(frame) ? sharedGlCompositor() : null
    if (!gl) return null
    try {
      const { canvas, skipped } = renderOnGl(gl, compositor, frame)
      if (gl.isLost) return null
      cleared(this.target).drawImage(canvas, 0, 0)
      return skipped
    } catch (error) {
      disableGl(error)
      return null
    }
  }

  clearCache() {
    this.compositor?.clearCache()
  }

  dispose() {
    this.compositor?.dispose()
    this.compositor = undefined
  }
}
