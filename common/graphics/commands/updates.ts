import { clamp } from '@/common/basics'
import { shallowEqual } from '@/common/store'
import type { GraphicComp, GraphicCompBody, GraphicDocument, GraphicLayer } from '../model/types'

/** The document with one item changed; the very same document when it stays. */
export function updateItem(
  doc: GraphicDocument,
  compId: string,
  change: (item: GraphicComp) => GraphicComp,
): GraphicDocument {
  const index = doc.items.findIndex(({ id, kind }) => id === compId && kind === 'comp')
  const next = index < 0 ? undefined : change(doc.items[index]!)
  return next === doc.items[index] ? doc : { ...doc, items: doc.items.with(index, next!) }
}

export const updateComp = (
  doc: GraphicDocument,
  compId: string,
  change: (comp: GraphicCompBody) => GraphicCompBody,
): GraphicDocument =>
  updateItem(doc, compId, (item) => {
    const comp = change(item.comp)
    return comp === item.comp ? item : { ...item, comp }
  })

/** The composition with other layers; itself when they are the same ones in the same order. */
export const withLayers = (comp: GraphicCompBody, layers: readonly GraphicLayer[]): GraphicCompBody =>
  shallowEqual(layers, comp.layers) ? comp : { ...comp, layers }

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
