import { clamp } from '@/common/basics'
import type { GraphicCompBody, GraphicDocument, GraphicLayer } from '../model/types'

/** The list with one entry replaced; the very same list when it stays. */
const replaceWhere = <Item>(
  list: readonly Item[],
  isIt: (item: Item) => boolean,
  change: (item: Item) => Item,
): readonly Item[] => {
  const index = list.findIndex(isIt)
  if (index < 0) return list
  const next = change(list[index]!)
  return next === list[index] ? list : list.with(index, next)
}

export function updateComp(
  doc: GraphicDocument,
  compId: string,
  change: (comp: GraphicCompBody) => GraphicCompBody,
): GraphicDocument {
  const items = replaceWhere(
    doc.items,
    ({ id, kind }) => id === compId && kind === 'comp',
    (item) => {
      const comp = change(item.comp)
      return comp === item.comp ? item : { ...item, comp }
    },
  )
  return items === doc.items ? doc : { ...doc, items }
}

/** The composition with other layers; itself when they are the same ones in the same order. */
export function withLayers(comp: GraphicCompBody, layers: readonly GraphicLayer[]): GraphicCompBody {
  const isSame = layers.length === comp.layers.length && layers.every((layer, i) => layer === comp.layers[i])
  return isSame ? comp : { ...comp, layers }
}

export const updateLayer = (
  doc: GraphicDocument,
  compId: string,
  layerId: string,
  change: (layer: GraphicLayer, comp: GraphicCompBody) => GraphicLayer,
): GraphicDocument => updateLayers(doc, compId, [layerId], change)

/** Changes each of the layers once, however often it is named. */
export function updateLayers(
  doc: GraphicDocument,
  compId: string,
  layerIds: readonly string[],
  change: (layer: GraphicLayer, comp: GraphicCompBody) => GraphicLayer,
): GraphicDocument {
  const wanted = new Set(layerIds)
  return updateComp(doc, compId, (comp) =>
    withLayers(
      comp,
      comp.layers.map((layer) => (wanted.has(layer.id) ? change(layer, comp) : layer)),
    ),
  )
}

export const insertLayer = (
  doc: GraphicDocument,
  compId: string,
  layer: GraphicLayer,
  index = 0,
): GraphicDocument =>
  updateComp(doc, compId, (comp) => ({
    ...comp,
    layers: comp.layers.toSpliced(clamp(index, 0, comp.layers.length), 0, layer),
  }))
