import type { Bounds } from '@/common/graphics'
import { type DrawCanvas, releaseCanvas } from '../canvas'

/** A layer drawn by itself, before it is placed in a frame. */
export interface LayerRaster {
  canvas: DrawCanvas
  /** The part of the layer's space that the canvas covers. */
  bounds: Bounds
  /** Canvas pixels for one unit of the layer. */
  s: number
}

const MOST_RASTERS = 64
const MOST_MET = 256
const MOST_BYTES = 512 * 1024 ** 2

const bytesOf = ({ canvas }: LayerRaster) => canvas.width * canvas.height * 4

/** Keeps drawn layers from frame to frame, the latest used longest. A kept one is never drawn on again. */
export class RasterCache {
  private readonly rasters = new Map<string, LayerRaster>()
  private bytes = 0
  private readonly met = new Set<string>()

  get(key: string): LayerRaster | undefined {
    const raster = this.rasters.get(key)
    if (raster) {
      this.rasters.delete(key)
      this.rasters.set(key, raster)
    }
    return raster
  }

  /** Whether somebody has asked for this key before, not too long ago. */
  hasMet(key: string): boolean {
    if (this.met.has(key)) return true
    this.met.add(key)
    if (this.met.size > MOST_MET) this.met.delete(this.met.values().next().value!)
    return false
  }

  set(key: string, raster: LayerRaster) {
    this.drop(key)
    this.rasters.set(key, raster)
    this.bytes += bytesOf(raster)
    while (this.rasters.size > 1 && (this.rasters.size > MOST_RASTERS || this.bytes > MOST_BYTES))
      this.drop(this.rasters.keys().next().value!)
  }

  private drop(key: string) {
    const raster = this.rasters.get(key)
    if (!raster) return
    this.rasters.delete(key)
    this.bytes -= bytesOf(raster)
    releaseCanvas(raster.canvas)
  }

  clear() {
    for (const key of [...this.rasters.keys()]) this.drop(key)
  }

  get size() {
    return this.rasters.size
  }
}
