/*
 * Keeps a canvas and its compositor together: a render first fits the canvas to the frame, and
 * after dispose it draws nothing and answers an empty list.
 */
import type { CompFrame } from '@/common/graphics'
import type { DrawCanvas } from '../canvas'
import { CanvasLayerCompositor, type SkippedLayer } from './canvasCompositor'

/** Owns the canvas that shows a composition, and whoever draws on it. */
export class LayerCompositorHost {
  private compositor: CanvasLayerCompositor | undefined

  constructor(readonly target: DrawCanvas) {
    this.compositor = new CanvasLayerCompositor(target)
  }

  render(frame: CompFrame): SkippedLayer[] {
    if (!this.compositor) return []
    // Assigning a canvas size clears the canvas even if the value stays the same, so only a real
    // difference is written.
    if (this.target.width !== frame.width) this.target.width = frame.width
    if (this.target.height !== frame.height) this.target.height = frame.height
    return this.compositor.render(frame)
  }

  clearCache() {
    this.compositor?.clearCache()
  }

  dispose() {
    this.compositor?.dispose()
    this.compositor = undefined
  }
}
