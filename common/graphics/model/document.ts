import { byId, keptFor } from '@/common/basics'
import { makeGraphicId } from './ids'
import type { GraphicComp, GraphicCompBody, GraphicDocument, GraphicLayer } from './types'

export type CompSettings = Pick<GraphicCompBody, 'width' | 'height' | 'fps' | 'duration' | 'background'>

export const makeComp = (
  { width, height, fps, duration, background }: CompSettings,
  name: string,
): GraphicComp => ({
  id: makeGraphicId('comp'),
  name,
  kind: 'comp',
  comp: {
    width,
    height,
    pixelAspect: 1,
    fps,
    duration,
    background,
    workArea: [0, duration],
    layers: [],
    markers: [],
  },
})

export function createGraphicDocument(settings: CompSettings): GraphicDocument {
  const first = makeComp(settings, 'Komposition 1')
  return { settings: { activeCompId: first.id }, items: [first] }
}

export function findComp(doc: GraphicDocument | null | undefined, compId: unknown): GraphicCompBody | null {
  if (typeof compId !== 'string') return null
  return doc?.items.find(({ id, kind }) => id === compId && kind === 'comp')?.comp ?? null
}

/** The compositions that a composition shows, however deep. */
export function compsWithin(doc: GraphicDocument, compId: string, found = new Set<string>()): Set<string> {
  for (const { source } of findComp(doc, compId)?.layers ?? []) {
    const id = source?.compId
    if (!id || found.has(id) || !findComp(doc, id)) continue
    found.add(id)
    compsWithin(doc, id, found)
  }
  return found
}

// Of two with one id, the upper one counts.
const layersById = keptFor((layers: readonly GraphicLayer[]) => byId(layers.toReversed()))

/** Kept for each list of layers: a frame asks for parents and mattes over and over. */
export const layerMap = ({ layers }: Pick<GraphicCompBody, 'layers'>) => layersById(layers)

export const findLayer = (comp: Pick<GraphicCompBody, 'layers'>, layerId: unknown): GraphicLayer | null =>
  layerMap(comp).get(layerId as string) ?? null

export function layerIn(doc: GraphicDocument | null, compId: unknown, layerId: unknown): GraphicLayer | null {
  const comp = findComp(doc, compId)
  return comp && findLayer(comp, layerId)
}

/** What a project or a clip has stored, when it is a graphic document at all. */
export function asGraphicDocument(stored: unknown): GraphicDocument | null {
  const doc = stored as GraphicDocument | null | undefined
  return typeof doc === 'object' && doc && Array.isArray(doc.items) && doc.settings ? doc : null
}

/** A layer and all that it hangs on, one after the other. */
export function lineageOf(comp: Pick<GraphicCompBody, 'layers'>, layerId: unknown): GraphicLayer[] {
  const line: GraphicLayer[] = []
  let layer = findLayer(comp, layerId)
  while (layer && !line.includes(layer)) {
    line.push(layer)
    layer = findLayer(comp, layer.parentId)
  }
  return line
}
