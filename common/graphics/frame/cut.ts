import { type Mat3, mat3Multiply, mat3Translate } from '../evaluate/matrix'
import type { Bounds } from '../outline/bounds'
import type { CompFrame, FrameLayer } from './types'

function moved(frame: CompFrame, by: Mat3, width: number, height: number): CompFrame {
  const move = (layer: FrameLayer): FrameLayer => ({ ...layer, world: mat3Multiply(by, layer.world) })
  return {
    ...frame,
    width,
    height,
    layers: frame.layers.map(move),
    ...(frame.motionSamples && {
      motionSamples: frame.motionSamples.map((sample) => moved(sample, by, width, height)),
    }),
  }
}

/**
 * The frame as far as it lies in a part of it, on whole pixels; all of it when a layer works on everything beneath.
 */
export function cutFrame(frame: CompFrame, part: Bounds): { frame: CompFrame; cut: Bounds | null } {
  const x = Math.max(0, Math.floor(part.x))
  const y = Math.max(0, Math.floor(part.y))
  const w = Math.min(frame.width, Math.ceil(part.x + part.w)) - x
  const h = Math.min(frame.height, Math.ceil(part.y + part.h)) - y
  const isWhole = w >= frame.width && h >= frame.height
  if (!(w > 0 && h > 0) || isWhole || frame.layers.some(({ source }) => source.kind === 'adjustment'))
    return { frame, cut: null }
  return { frame: moved(frame, mat3Translate(-x, -y), w, h), cut: { x, y, w, h } }
}
