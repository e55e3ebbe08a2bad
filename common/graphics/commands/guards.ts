/*
 * Checks that commands make before they run, with the messages they refuse with. A Verdict must be
 * compared with true, not tested for truthiness, because a refusal is a text and thus truthy too.
 * checkLayer sends its single id through checkLayers, so that one layer and many meet the same
 * rules.
 */
import { findComp, findLayer, layerMap, lineageOf } from '../model/document'
import type { GraphicCompBody, GraphicDocument } from '../model/types'
import { INVALID_VALUE, type Verdict } from './registry'

export const REFUSALS = {
  comp: 'Komposition nicht gefunden',
  layer: 'Ebene nicht gefunden',
  locked: 'Ebene ist gesperrt',
  property: 'Eigenschaft nicht gefunden',
  value: INVALID_VALUE,
  circle: 'Zirkuläre Verknüpfung',
  still: 'Diese Eigenschaft kann nicht animiert werden',
} as const

export const checkComp = (doc: GraphicDocument, compId: unknown): Verdict =>
  findComp(doc, compId) ? true : REFUSALS.comp

export function checkLayers(
  doc: GraphicDocument,
  compId: unknown,
  layerIds: readonly unknown[],
  allowLocked = false,
): Verdict {
  const comp = findComp(doc, compId)
  if (!comp) return REFUSALS.comp
  // An empty choice is refused here, since the loop below would let it pass.
  if (layerIds.length === 0) return REFUSALS.layer
  for (const id of layerIds) {
    const layer = findLayer(comp, id)
    if (!layer) return REFUSALS.layer
    // One locked layer refuses the whole command. allowLocked is for commands such as
    // layer.switch, which could otherwise never unlock anything.
    if (layer.switches.locked && !allowLocked) return REFUSALS.locked
  }
  return true
}

export const checkLayer = (
  doc: GraphicDocument,
  compId: unknown,
  layerId: unknown,
  allowLocked = false,
): Verdict => checkLayers(doc, compId, [layerId], allowLocked)

/** The layers that a command means: a list of them, or a single one. */
export function layerIdsOf(params: { readonly layerIds?: unknown; readonly layerId?: unknown }): string[] {
  // A list wins over a single id even when it is empty, and checkLayers then refuses it.
  if (Array.isArray(params.layerIds)) return params.layerIds
  return params.layerId == null ? [] : [params.layerId as string]
}

/**
 * Searches every composition of the document, not just one; items without a comp are skipped.
 */
export const layerExists = (doc: GraphicDocument, layerId: unknown): boolean =>
  doc.items.some(({ comp }) => comp && layerMap(comp).has(layerId as string))

/** Whether a layer would hang on itself. */
export const wouldCreateParentCycle = (
  comp: Pick<GraphicCompBody, 'layers'>,
  layerId: string,
  parentId: string | null | undefined,
): boolean => lineageOf(comp, parentId).some(({ id }) => id === layerId)
