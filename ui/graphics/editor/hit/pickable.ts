import { getOrMake } from '@/common/basics'
import {
  buildLayerTree,
  type CompFrame,
  type FrameLayer,
  findComp,
  type GraphicCompBody,
  type GraphicDocument,
  layerWorldMatrix,
  updateComp,
} from '@/common/graphics'

const plain = {
  opacity: 1,
  matte: null,
  isMatteSource: false,
  masks: [],
  effects: [],
  styles: [],
} as const

/** Stands for a precomposition that has given its layers to the frame. */
const collapsedGroupLayer = (
  { id, world, width, height }: NonNullable<FrameLayer['collapsedFrom']>,
  name: string,
): FrameLayer => ({
  ...plain,
  id,
  name,
  kind: 'precomp',
  world,
  blendMode: 'normal',
  source: { kind: 'precomp', frame: { width, height, background: 'transparent', layers: [] } },
})

/** The frame with everything that can be selected, also what draws nothing itself. */
export function pickableLayerTree(frame: CompFrame, comp: GraphicCompBody, tick: number): CompFrame {
  // A null counts from its in point up to, but not including, its out point.
  const nulls = new Set(
    comp.layers.filter(
      ({ kind, switches, inPoint, outPoint }) =>
        kind === 'null' && switches.visible && inPoint <= tick && tick < outPoint,
    ),
  )
  if (nulls.size === 0 && !frame.layers.some(({ collapsedFrom }) => collapsedFrom)) return frame
  const single = new Map<string, FrameLayer>()
  const groups = new Map<string, FrameLayer[]>()
  for (const layer of frame.layers) {
    const groupId = layer.collapsedFrom?.id
    if (groupId === undefined) single.set(layer.id, layer)
    else getOrMake(groups, groupId, () => []).push(layer)
  }
  // The composition lists its top layer first and a frame its bottom layer first, hence the
  // reversal.
  const layers = comp.layers.toReversed().flatMap((layer): FrameLayer[] => {
    const { id, name, blendMode } = layer
    const own = single.get(id)
    if (own) {
      // What has been placed leaves its map, so that the leftovers added at the end hold nothing
      // twice.
      single.delete(id)
      return [own]
    }
    const group = groups.get(id)
    if (layer.kind === 'precomp' && group) {
      groups.delete(id)
      return [collapsedGroupLayer(group[0]!.collapsedFrom!, name), ...group]
    }
    if (!nulls.has(layer)) return []
    const world = layerWorldMatrix(comp, id, tick)
    return [{ ...plain, id, name, kind: 'null', world, blendMode, source: { kind: 'null' } }]
  })
  return { ...frame, layers: [...layers, ...single.values(), ...[...groups.values()].flat()] }
}

/** These layers, to measure them: also those that are hidden, or not there at this moment. */
export function measuredLayerTree(
  doc: GraphicDocument,
  compId: string,
  layerIds: readonly string[],
  tick: number,
): CompFrame {
  const shown = updateComp(doc, compId, (comp) => ({
    ...comp,
    layers: comp.layers.map((layer) => {
      if (!layerIds.includes(layer.id)) return layer
      const switches = { ...layer.switches, visible: true, solo: true }
      // The span is only ever widened, just enough to hold the tick: at tick 50, a layer from 100
      // to 200 begins at 50, and one from 10 to 30 ends at 51.
      return {
        ...layer,
        switches,
        inPoint: Math.min(layer.inPoint, tick),
        outPoint: Math.max(layer.outPoint, tick + 1),
      }
    }),
  }))
  return pickableLayerTree(buildLayerTree(shown, compId, tick), findComp(shown, compId)!, tick)
}
