/*
 * Multiplies a frame's size and its layers' world matrices by one factor, samples of motion blur
 * included. The growth goes in front of each matrix, so positions scale along with sizes. Frames
 * inside precomposition layers stay as they are.
 */
import { mat3Multiply, mat3Scale } from '../evaluate/matrix'
import type { CompFrame } from './types'

const CLOSE = 0.001

/** The frame for an output of another size; the very same one when that is practically its own. */
export function scaleFrame(frame: CompFrame, factor: number): CompFrame {
  if (!Number.isFinite(factor) || factor <= 0 || Math.abs(factor - 1) < CLOSE) return frame
  const grow = mat3Scale(factor, factor)
  // Repeated scaling multiplies up: twice and then half gives 1 again.
  const whole = (frame.outputScale ?? 1) * factor
  return {
    ...frame,
    width: Math.round(frame.width * factor),
    height: Math.round(frame.height * factor),
    outputScale: Math.abs(whole - 1) < CLOSE ? 1 : whole,
    layers: frame.layers.map((layer) => ({
      ...layer,
      world: mat3Multiply(grow, layer.world),
      ...(layer.collapsedFrom && {
        collapsedFrom: {
          ...layer.collapsedFrom,
          world: mat3Multiply(grow, layer.collapsedFrom.world),
        },
      }),
    })),
    ...(frame.motionSamples && {
      motionSamples: frame.motionSamples.map((sample) => scaleFrame(sample, factor)),
    }),
  }
}
