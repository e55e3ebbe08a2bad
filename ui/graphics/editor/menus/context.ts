/*
 * Gathers what menu entries and shortcuts need from the document and the view into one object.
 * Selected layers that no longer exist are dropped, so a stale selection does not reach the
 * commands. Without a composition its id is null and the selection empty, while comps still lists
 * those of the document.
 */
import {
  findComp,
  findLayer,
  type GraphicCompBody,
  type GraphicDocument,
  type GraphicLayer,
  type KeyRef,
  keyRefsOf,
  type TextMeasurer,
} from '@/common/graphics'

/** Everything that the entries of the menus are filled in from. */
export interface GraphicMenuContext {
  doc: GraphicDocument | null
  comp: GraphicCompBody | null
  compId: string | null
  /** Selected and still there, in the order of selection. */
  layerIds: readonly string[]
  keyRefs: readonly KeyRef[]
  comps: readonly { id: string; name: string }[]
  /**
   * 0 where the view passes no time.
   */
  time: number
  measure: TextMeasurer | null
  effectRecent: readonly string[]
}

export function graphicMenuContext(
  doc: GraphicDocument | null,
  compId: string | null,
  view: { selectedLayerIds: readonly string[]; selectedKeyIds: readonly string[]; time?: number },
  measure: TextMeasurer | null = null,
  effectRecent: readonly string[] = [],
): GraphicMenuContext {
  const comp = findComp(doc, compId)
  return {
    doc,
    comp,
    compId: comp && compId,
    layerIds: comp ? view.selectedLayerIds.filter((id) => findLayer(comp, id)) : [],
    keyRefs: comp ? keyRefsOf(comp, view.selectedKeyIds) : [],
    comps: (doc?.items ?? []).filter(({ kind }) => kind === 'comp').map(({ id, name }) => ({ id, name })),
    time: view.time ?? 0,
    measure,
    effectRecent,
  }
}

/**
 * First in the order of selection, which need not be the topmost layer.
 */
export const firstLayer = ({ comp, layerIds }: GraphicMenuContext): GraphicLayer | null =>
  comp && findLayer(comp, layerIds[0])
