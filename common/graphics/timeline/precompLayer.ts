/*
 * Turns a clip that plays another graphic document into a precomp layer, together with copies of
 * that document's compositions. The clip's id prefixes the layer's compId as well as the ids of
 * the copies, so both sides have to build the name in the same way or the layer points at nothing.
 */
import { secondsToTicks } from '@/common/time'
import { getGraphicExportMeta } from '../clip/timing'
import { makeGraphicLayer } from '../layers/create'
import type { GraphicComp, GraphicDocument, GraphicLayer } from '../model/types'
import { type Conversion, placed } from './layer'
import { uniformScale } from './textLayer'

/** The compositions of a document under names that no other document has. */
function renamed(doc: GraphicDocument, prefix: string): GraphicComp[] {
  const idOf = (id: string) => `${prefix}_${id}`
  // Layers inside that show another composition have to follow its new name; the rest pass through
  // as the same objects.
  const layerOf = (layer: GraphicLayer): GraphicLayer =>
    layer.source?.compId
      ? { ...layer, source: { ...layer.source, compId: idOf(layer.source.compId) } }
      : layer
  return doc.items.map((item) => ({
    ...item,
    id: idOf(item.id),
    comp: { ...item.comp, layers: item.comp.layers.map(layerOf) },
  }))
}

/** A clip that shows a composition, with the compositions that it brings. */
export function precompLayerOf(
  conversion: Conversion,
  doc: GraphicDocument,
): { layer: GraphicLayer; items: GraphicComp[] } | null {
  const { clip, comp, gauge } = conversion
  const meta = getGraphicExportMeta(doc)
  if (!meta) return null
  const layer = makeGraphicLayer('precomp', {
    comp,
    name: clip.title || clip.name || undefined,
    source: { compId: `${clip.id}_${meta.compId}` },
  })
  const rate = (clip.speed?.mode ?? 'standard') === 'standard' ? clip.speed?.rate || 1 : 1
  // Both times count in the document, so dividing by the rate gives timeline time: at rate 2, with
  // a start tick of 0, an in point of 4 s starts the layer 2 s before the clip.
  const skipped = (meta.startTick + secondsToTicks(clip.inPoint ?? 0)) / rate
  return {
    layer: {
      ...placed(layer, conversion, { scale: uniformScale(clip), opacityFactor: gauge }),
      startTime: secondsToTicks(clip.start) - Math.round(skipped),
    },
    items: renamed(doc, clip.id),
  }
}
