import { type GraphicLayer, type GraphicLeaf, incompatiblePathKeys, isHoldProperty } from '@/common/graphics'
import type { GroupRow, PropertyRow } from './types'

type Place = Pick<PropertyRow, 'path' | 'depth'> & Partial<PropertyRow>

/** The row of one property, with everything that holds wherever it stands. */
export function propertyRow(layer: GraphicLayer, prop: GraphicLeaf, place: Place): PropertyRow {
  const heldKeys = incompatiblePathKeys(prop)
  return {
    kind: 'prop',
    name: prop.name,
    uid: prop.uid,
    prop,
    held: isHoldProperty(place.path, layer),
    ...(heldKeys.size > 0 && { heldKeys }),
    ...place,
  }
}

/** What opens and closes the rows below it. */
export const groupRow = (
  uid: string,
  path: string,
  name: string,
  depth: number,
  more?: Pick<GroupRow, 'menu' | 'shape'>,
): GroupRow => ({ kind: 'group', path, name, depth, uid, ...more })
