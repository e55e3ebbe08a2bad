/*
 * Finds what the graph editor can draw: for each selected layer it walks the tree of property
 * groups and turns the leaves that have keys, hold numbers and aren't held in steps into flat
 * entries. partOf then reads single numbers out of such values.
 */
import {
  type GraphicCompBody,
  type GraphicGroup,
  type GraphicLeaf,
  isHoldProperty,
  isPropertyGroup,
} from '@/common/graphics'

/** One animated property that can be drawn as a curve. */
export interface GraphEntry {
  id: string
  layerId: string
  layerName: string
  locked: boolean
  path: string
  name: string
  prop: GraphicLeaf
  /** Curves of the value: one for each of its numbers. */
  dims: number
}

const isGraphable = ({ value }: GraphicLeaf) =>
  typeof value === 'number' || (Array.isArray(value) && value.length > 0)

/**
 * A plain number is returned for every dim; a part that is missing or no number counts as 0.
 */
export const partOf = (value: unknown, dim: number): number => {
  const part = Array.isArray(value) ? value[dim] : value
  return typeof part === 'number' ? part : 0
}

export const graphEntries = (
  { layers }: Pick<GraphicCompBody, 'layers'>,
  selectedLayerIds: readonly string[],
): GraphEntry[] =>
  layers.flatMap((layer) => {
    if (!selectedLayerIds.includes(layer.id)) return []
    const visit = (group: GraphicGroup, above: string): GraphEntry[] =>
      group.children.flatMap((entry) => {
        // Above is empty or ends in a slash, so position within transform becomes
        // transform/position; the root adds no name.
        const path = above + entry.matchName
        if (isPropertyGroup(entry)) return visit(entry, `${path}/`)
        if (entry.keys.length === 0 || !isGraphable(entry) || isHoldProperty(path, layer)) return []
        return {
          id: `${layer.id}|${path}`,
          layerId: layer.id,
          layerName: layer.name,
          locked: layer.switches.locked,
          path,
          name: entry.name,
          prop: entry,
          dims: Array.isArray(entry.value) ? entry.value.length : 1,
        }
      })
    return visit(layer.root, '')
  })
