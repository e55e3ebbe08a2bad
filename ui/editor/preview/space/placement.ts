import type { Size } from '@/common/geometry'
import { matrixOfText } from '@/common/layout'
import {
  endsOf,
  type Mat4,
  type MeshData,
  multiplyMat4,
  scalingMat4,
  translationMat4,
  type Vec3,
} from '@/common/space'

/** A layer's transform as numbers, without what makes the distance smaller: that is left to the viewer. */
export const transformMatrix = (transform: string, frame: Size): Mat4 | null =>
  matrixOfText(transform.replace(/perspective\([^)]*\)/g, ''), frame)

/** Share of the frame's shorter side that a model fills at its full scale. */
export const MODEL_SHARE = 0.5

/** Puts a model, measured in whatever its program measures, into the middle of the frame. Its up is up. */
export function modelPlacement(meshes: readonly MeshData[], { width, height }: Size): Mat4 {
  const [low, high] = endsOf(meshes)
  const size = Math.max(...high.map((value, axis) => value - low[axis]!))
  if (!(size > 0)) return scalingMat4(1, -1, 1)
  const scale = (Math.min(width, height) * MODEL_SHARE) / size
  const [x, y, z] = low.map((value, axis) => (value + high[axis]!) / 2) as unknown as Vec3
  return multiplyMat4(scalingMat4(scale, -scale, scale), translationMat4(-x, -y, -z))
}
