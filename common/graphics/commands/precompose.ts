import { mat3TransformPoint } from '../evaluate/matrix'
import { layerWorldMatrix } from '../evaluate/transform'
import { makeGraphicLayer } from '../layers/create'
import { isFilledText } from '../model/checks'
import { findComp, lineageOf, makeComp } from '../model/document'
import { nextNumbered } from '../model/ids'
import { findGroup, leavesOf } from '../model/tree'
import type { GraphicCompBody, GraphicDocument, GraphicLayer } from '../model/types'
import type { SomeLayers } from './define'
import { checkLayers, layerIdsOf } from './guards'
import { reparentLayer } from './parenting'
import { command } from './registry'
import { updateComp } from './updates'
import { viewTime } from './values'

export const nextPrecompName = ({ items }: Pick<GraphicDocument, 'items'>): string =>
  nextNumbered(
    'Vorkomposition',
    items.map(({ name }) => name),
  )

/**
 * The layer outside on which all that is chosen hangs, if it moves: the new composition goes on with it. It is made
 * as things lie at a good time: what is outside of it is cut off, and what is small in it gets coarse.
 */
function movingParent(comp: GraphicCompBody, chosen: ReadonlySet<string>, now: number) {
  const own = comp.layers.filter(({ id, parentId }) => chosen.has(id) && !(parentId && chosen.has(parentId)))
  const [parentId = null, ...others] = new Set(own.map((layer) => layer.parentId))
  const keys = lineageOf(comp, others.length === 0 && parentId).flatMap(({ root }) =>
    leavesOf(findGroup(root, 'transform')!).flatMap((leaf) => leaf.keys),
  )
  const faultAt = (t: number) => {
    const [a, b, , d, e] = layerWorldMatrix(comp, parentId, t)
    const size = Math.abs(a * e - b * d)
    // No layer can undo a slant, or bring back what is scaled to nothing.
    if (Math.abs(a * d + b * e) > 1e-6 || size < 1e-6) return Number.POSITIVE_INFINITY
    const fromMiddle = own.flatMap(({ id }) => {
      const [x, y] = mat3TransformPoint(layerWorldMatrix(comp, id, t), [0, 0])
      return [Math.abs(x / comp.width - 0.5), Math.abs(y / comp.height - 0.5)]
    })
    const farthest = Math.max(...fromMiddle)
    return farthest > 0.5 ? 100 * farthest : Math.abs(Math.log(size))
  }
  const times = keys.length > 0 ? [now, ...keys.map(({ t }) => t)] : []
  const [best] = times.map((t) => ({ t, fault: faultAt(t) })).toSorted((one, two) => one.fault - two.fault)
  return best && best.fault < Number.POSITIVE_INFINITY ? { parentId, t: best.t } : { parentId: null, t: now }
}

const precompose = command<SomeLayers & { mode?: 'moveAll'; name?: string }>({
  id: 'layer.precompose',
  label: 'Vorkomponieren',
  shortcut: 'Mod+Shift+C',
  enabled(doc, _view, params) {
    const ids = layerIdsOf(params)
    return [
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
    ]
  },
  run(doc, params, view) {
    const comp = findComp(doc, params.compId)
    if (!comp) return doc
    const chosen = new Set(layerIdsOf(params))
    const now = viewTime(view)
    const held = movingParent(comp, chosen, now)
    // Nothing can hang on a layer of another composition: such layers are let go where they are.
    const layers = comp.layers.map((layer) =>
      layer.parentId && chosen.has(layer.id) !== chosen.has(layer.parentId)
        ? reparentLayer(comp, layer, null, chosen.has(layer.id) ? held.t : now)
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
    const layer = reparentLayer(comp, still, held.parentId, held.t)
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
