/*
 * Moves the chosen layers into a new composition and leaves one layer that shows it in their
 * place. Parent links can't cross that border: where a line of parents has keys, the side that
 * needs it gets copies, and a link that still crosses is cut with the layer held as it looks at
 * the view's time. The set `chosen` is shared by these steps and grows by the ids of copies, so
 * the copying has to come before the cutting and the sorting into sides.
 */
import { nextNumbered } from '@/common/names'
import { makeGraphicLayer } from '../layers/create'
import { isFilledText } from '../model/checks'
import { findComp, lineageOf, makeComp } from '../model/document'
import { makeGraphicId } from '../model/ids'
import { findGroup, leavesOf, updateGroup, withFreshIds } from '../model/tree'
import type { GraphicCompBody, GraphicDocument, GraphicLayer } from '../model/types'
import type { SomeLayers } from './define'
import { checkLayers, layerIdsOf } from './guards'
import { reparentLayer } from './parenting'
import { command } from './registry'
import { updateComp, withLayers } from './updates'
import { viewTime } from './values'

export const nextPrecompName = ({ items }: Pick<GraphicDocument, 'items'>): string =>
  nextNumbered('Vorkomposition', items)

/**
 * Only keys within the transform group count, since nothing else is copied into a guide.
 */
const isMoving = ({ root }: GraphicLayer) =>
  leavesOf(findGroup(root, 'transform')!).some(({ keys }) => keys.length > 0)

/** What moves some layers of one `side` goes along with them, as copies that show nothing. */
function guided(comp: GraphicCompBody, side: Set<string>): GraphicCompBody {
  const lines = comp.layers.map(({ id, parentId }) => (side.has(id) ? lineageOf(comp, parentId) : []))
  // One moving layer is enough to take its whole line: a still parent above it also shapes the
  // way.
  const movers = lines.filter((line) => line.some(isMoving)).flat()
  const guides = new Set(movers.filter(({ id }) => !side.has(id)))
  const ids = new Map([...guides].map(({ id }) => [id, makeGraphicId('layer')]))
  const copies = [...guides].map(({ id, name, root, parentId }) => {
    const guide = { ...makeGraphicLayer('null', { comp, name }), id: ids.get(id)!, parentId }
    return updateGroup(guide, 'transform', () => findGroup(withFreshIds(root), 'transform'))
  })
  // The caller's set grows here, before the mapping below, so that copies hang on copies as well
  // and not on the originals.
  for (const { id } of copies) side.add(id)
  const layers = [...comp.layers, ...copies].map((layer) =>
    side.has(layer.id) ? { ...layer, parentId: ids.get(layer.parentId!) ?? layer.parentId } : layer,
  )
  return { ...comp, layers }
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
        // A layer and its matte must be both chosen or both left; choosing just one of them is
        // refused.
        const isApart = ({ id, trackMatte }: GraphicLayer) =>
          trackMatte !== null && ids.includes(id) !== ids.includes(trackMatte.layerId)
        return (
          !findComp(doc, params.compId)!.layers.some(isApart) || 'Spurmatte verweist über die Auswahl hinaus'
        )
      },
    ]
  },
  run(doc, params, view) {
    const given = findComp(doc, params.compId)!
    const chosen = new Set(layerIdsOf(params))
    // Taken before `chosen` grows, so that guides don't affect the in and out points or solo.
    const own = given.layers.filter(({ id }) => chosen.has(id))
    const others = new Set(given.layers.flatMap(({ id }) => (chosen.has(id) ? [] : id)))
    const comp = [chosen, others].reduce(guided, given)
    // Nothing can hang on a layer of another composition: such layers are let go where they are.
    const layers = comp.layers.map((layer) =>
      layer.parentId && chosen.has(layer.id) !== chosen.has(layer.parentId)
        ? reparentLayer(comp, layer, null, viewTime(view))
        : layer,
    )
    const moved = layers.filter(({ id }) => chosen.has(id))

    const name = params.name ?? nextPrecompName(doc)
    const made = makeComp(comp, name)
    const item = { ...made, comp: { ...made.comp, layers: moved, motionBlur: comp.motionBlur } }
    const fresh = makeGraphicLayer('precomp', { comp, name, source: { compId: item.id } })
    const layer: GraphicLayer = {
      ...fresh,
      inPoint: Math.min(...own.map(({ inPoint }) => inPoint)),
      outPoint: Math.max(...own.map(({ outPoint }) => outPoint)),
      switches: { ...fresh.switches, solo: own.some(({ switches }) => switches.solo) },
    }
    // Counts the layers that stay in front of the first chosen one, so it fits `left` too: of a,
    // B, c, D with B and D chosen, place 1 gives a, new, c.
    const place = layers.findIndex(({ id }) => chosen.has(id))
    const left = layers.filter(({ id }) => !chosen.has(id))
    const next = updateComp(doc, params.compId, (old) => withLayers(old, left.toSpliced(place, 0, layer)))
    return { ...next, items: [...next.items, item] }
  },
})

export const precomposeCommands = [precompose]
