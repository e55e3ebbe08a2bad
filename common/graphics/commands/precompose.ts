import { isAnimated } from '../keys/value'
import { makeGraphicLayer } from '../layers/create'
import { isFilledText } from '../model/checks'
import { findComp, lineageOf, makeComp } from '../model/document'
import { findGroup, leavesOf } from '../model/tree'
import type { GraphicCompBody, GraphicDocument, GraphicLayer } from '../model/types'
import type { SomeLayers } from './define'
import { checkLayers, firstRefusal, layerIdsOf } from './guards'
import { reparentLayer } from './parenting'
import { command } from './registry'
import { updateComp } from './updates'
import { viewTime } from './values'

/** The first free "Vorkomposition 1", "Vorkomposition 2" … */
export function nextPrecompName({ items }: Pick<GraphicDocument, 'items'>): string {
  const names = new Set(items.map(({ name }) => name))
  let number = 1
  while (names.has(`Vorkomposition ${number}`)) number++
  return `Vorkomposition ${number}`
}

/** The layer outside on which all that is chosen hangs, if it moves: the new composition goes on with it. */
function movingParent(comp: GraphicCompBody, chosen: ReadonlySet<string>): string | null {
  const parents = new Set(
    comp.layers.flatMap(({ id, parentId }) =>
      chosen.has(id) && !(parentId && chosen.has(parentId)) ? [parentId] : [],
    ),
  )
  const [parentId = null] = parents.size === 1 ? parents : []
  const moves = ({ root }: GraphicLayer) => leavesOf(findGroup(root, 'transform')!).some(isAnimated)
  return lineageOf(comp, parentId).some(moves) ? parentId : null
}

const precompose = command<SomeLayers & { mode?: 'moveAll'; name?: string }>({
  id: 'layer.precompose',
  label: 'Vorkomponieren',
  menu: ['Ebene'],
  shortcut: 'Mod+Shift+C',
  enabled(doc, _view, params) {
    const ids = layerIdsOf(params)
    return firstRefusal(
      () => checkLayers(doc, params.compId, ids),
      () => params.mode === undefined || params.mode === 'moveAll',
      () => params.name === undefined || isFilledText(params.name),
      () => {
        const isApart = ({ id, trackMatte }: GraphicLayer) =>
          trackMatte !== null && ids.includes(id) !== ids.includes(trackMatte.layerId)
        return (
          !findComp(doc, params.compId)!.layers.some(isApart) || 'Spurmatte verweist über die Auswahl hinaus'
        )
      },
    )
  },
  run(doc, params, view) {
    const comp = findComp(doc, params.compId)
    if (!comp) return doc
    const chosen = new Set(layerIdsOf(params))
    // Nothing can hang on a layer of another composition: such layers are let go where they are.
    const layers = comp.layers.map((layer) =>
      layer.parentId && chosen.has(layer.id) !== chosen.has(layer.parentId)
        ? reparentLayer(comp, layer, null, viewTime(view))
        : layer,
    )
    const moved = layers.filter(({ id }) => chosen.has(id))
    if (moved.length === 0) return doc

    const name = params.name ?? nextPrecompName(doc)
    const made = makeComp(comp, name)
    const item = {
      ...made,
      comp: { ...made.comp, layers: moved, ...(comp.motionBlur && { motionBlur: { ...comp.motionBlur } }) },
    }
    const fresh = makeGraphicLayer('precomp', { comp, name, source: { compId: item.id } })
    const still: GraphicLayer = {
      ...fresh,
      inPoint: Math.min(...moved.map(({ inPoint }) => inPoint)),
      outPoint: Math.max(...moved.map(({ outPoint }) => outPoint)),
      switches: { ...fresh.switches, solo: moved.some(({ switches }) => switches.solo) },
    }
    const layer = reparentLayer(comp, still, movingParent(comp, chosen), viewTime(view))
    const place = layers.findIndex(({ id }) => chosen.has(id))
    const left = layers.filter(({ id }) => !chosen.has(id))
    const next = updateComp(doc, params.compId, (old) => ({
      ...old,
      layers: left.toSpliced(place, 0, layer),
    }))
    return { ...next, items: [...next.items, item] }
  },
})

export const precomposeCommands = [precompose]
