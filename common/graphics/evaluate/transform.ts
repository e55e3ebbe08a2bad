/*
 * Reads property values at a time and turns a layer's transform group into numbers and a matrix.
 * groupReader is the common way to values with defaults; placedAt uses it and remembers the result
 * for groups without keys. layerWorldMatrix then multiplies these matrices from a layer up through
 * its parents.
 */
import { propertyValueAt } from '../keys/value'
import { findLayer } from '../model/document'
import { findGroup, findLeafProperty, isPropertyGroup } from '../model/tree'
import type { GraphicCompBody, GraphicGroup, GraphicLayer, Vec2 } from '../model/types'
import { type Mat3, mat3Identity, mat3Multiply, type Placement, placementMatrix } from './matrix'

interface LayerTransform extends Omit<Placement, 'skew' | 'skewAxis'> {
  /** Percent. */
  opacity: number
}

/** Reads the values of a group at one time; missing ones take their defaults. */
export function groupReader(group: GraphicGroup | null, t: number) {
  const read = (name: string) => {
    const leaf = findLeafProperty(group, name)
    return leaf ? propertyValueAt(leaf, t) : undefined
  }
  return {
    read,
    number(name: string, fallback: number): number {
      const value = read(name)
      // The fallback is for missing values only; anything else is converted, which may give NaN.
      return value === undefined ? fallback : Number(value)
    },
    pair(name: string, fallback: Vec2): Vec2 {
      const value = read(name)
      if (!Array.isArray(value)) return fallback
      // Each half has its own fallback: a stored [20] with the fallback [100, 100] gives [20,
      // 100].
      return [Number(value[0] ?? fallback[0]), Number(value[1] ?? fallback[1])]
    },
  }
}

const ZERO: Vec2 = [0, 0]
const FULL: Vec2 = [100, 100]

interface Placed {
  transform: LayerTransform
  matrix: Mat3
}

// A layer that doesn't move is placed once, however many frames show it.
const still = new WeakMap<GraphicGroup, Placed>()

function placedAt({ root }: Pick<GraphicLayer, 'root'>, t: number): Placed {
  const group = findGroup(root, 'transform')
  const known = group && still.get(group)
  // A remembered placement is returned whatever the time. The same object goes to every caller, so
  // none may change it.
  if (known) return known
  const { number, pair } = groupReader(group, t)
  const transform: LayerTransform = {
    anchor: pair('anchor', ZERO),
    position: pair('position', ZERO),
    scale: pair('scale', FULL),
    rotation: number('rotation', 0),
    opacity: number('opacity', 100),
  }
  const placed = { transform, matrix: placementMatrix(transform) }
  // One key on any property of the group rules out remembering. The entry hangs on the group
  // object itself, so an edit has to bring a new group: one changed in place would keep its old
  // placement.
  if (group?.children.every((entry) => isPropertyGroup(entry) || entry.keys.length === 0))
    still.set(group, placed)
  return placed
}

export const layerTransformAt = (layer: Pick<GraphicLayer, 'root'>, t: number): LayerTransform =>
  placedAt(layer, t).transform

export const layerLocalMatrix = (transform: LayerTransform): Mat3 => placementMatrix(transform)

/** From a layer's own space to that of the composition, through all layers it hangs on. */
export function layerWorldMatrix(
  comp: Pick<GraphicCompBody, 'layers'>,
  layerId: string | null,
  t: number,
  visited = new Set<string>(),
): Mat3 {
  let matrix: Mat3 | null = null
  let id = layerId
  // Stops at a layer that was met before, so parents that form a ring can't loop forever.
  while (id && !visited.has(id)) {
    const layer = findLayer(comp, id)
    if (!layer) break
    visited.add(id)
    const local = placedAt(layer, t).matrix
    // The parent's matrix goes on the left, because it applies after those of the layers below it.
    matrix = matrix ? mat3Multiply(local, matrix) : local
    id = layer.parentId
  }
  return matrix ?? mat3Identity()
}
