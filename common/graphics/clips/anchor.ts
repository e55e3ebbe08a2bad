/*
 * Reads a layer's anchor at one moment, with 0 for each coordinate that is missing.
 */
import { propertyValueAt } from '../keys/value'
import { findProperty } from '../model/tree'
import type { GraphicLayer, Vec2 } from '../model/types'

export function anchorAt(layer: GraphicLayer, t: number): Vec2 {
  const leaf = findProperty(layer, 'transform/anchor')
  const [x = 0, y = 0] = (leaf ? propertyValueAt(leaf, t) : []) as number[]
  return [x, y]
}
