import type { CompFrame, TextMeasurer } from '@/common/graphics'
import type { CreateCanvas, DrawCanvas, ScratchPool } from '../canvas'
import type { RasterCache } from './cache'

/** What drawing a layer needs; one for each compositor. */
export interface RasterContext {
  createCanvas: CreateCanvas
  cache: RasterCache
  pool: ScratchPool
  measure(): TextMeasurer
  renderPrecomp(frame: CompFrame): DrawCanvas
  frameSize: { width: number; height: number }
}
