/*
 * Deletes, duplicates, orders and names layers and sets their switches, matte and blend mode. The
 * first three rebuild the composition's layer list; the others change layers one by one and return
 * the same object when the value is already set. Parent and matte are held as layer ids, so
 * deleting and duplicating must rewire them too. Deleting, duplicating and ordering refuse locked
 * layers, switching does not.
 */
import { clamp, isRecord } from '@/common/basics'
import { type BlendMode, isBlendMode } from '../model/blendModes'
import { isFilledText } from '../model/checks'
import { findLayer, lineageOf } from '../model/document'
import { makeGraphicId } from '../model/ids'
import { withFreshIds } from '../model/tree'
import type { GraphicLayer, LayerSwitches, MatteMode, TrackMatte } from '../model/types'
import { layerCommand, type SomeLayers } from './define'
import { checkLayers, layerIdsOf, REFUSALS } from './guards'
import { reparentLayer } from './parenting'
import { command } from './registry'
import { updateComp, updateLayers, withLayers } from './updates'
import { viewTime } from './values'

const deleteLayers = command<SomeLayers>({
  id: 'layer.delete',
  label: 'Ebenen löschen',
  enabled: (doc, _view, params) => checkLayers(doc, params.compId, layerIdsOf(params)),
  run: (doc, params, view) =>
    updateComp(doc, params.compId, (comp) => {
      const gone = new Set(layerIdsOf(params))
      // Finds the nearest ancestor that survives. If C hangs on B and B on A, deleting B puts C on
      // A, and deleting both leaves C without a parent.
      const keptAncestor = ({ parentId }: GraphicLayer) =>
        lineageOf(comp, parentId).find(({ id }) => !gone.has(id))?.id ?? null
      // What hung on a deleted layer stays where it is; a matte that is gone hides nothing.
      const layers = comp.layers
        .filter(({ id }) => !gone.has(id))
        .map((layer) => {
          const unmatted = gone.has(layer.trackMatte?.layerId ?? '') ? { ...layer, trackMatte: null } : layer
          // comp is still the composition before the deletion, so the old parents can be looked up
          // while the layer changes over.
          return reparentLayer(comp, unmatted, keptAncestor(layer), viewTime(view))
        })
      return withLayers(comp, layers)
    }),
})

const duplicateLayers = command<SomeLayers>({
  id: 'layer.duplicate',
  label: 'Ebenen duplizieren',
  shortcut: 'Mod+D',
  enabled: (doc, _view, params) => checkLayers(doc, params.compId, layerIdsOf(params)),
  run: (doc, params) =>
    updateComp(doc, params.compId, (comp) => {
      const copies = new Map(layerIdsOf(params).map((id) => [id, makeGraphicId('layer')]))
      const idIn = (id: string) => copies.get(id) ?? id
      // Links among the chosen layers lead to the copies, others keep their target: duplicating
      // parent A with child B hangs the new B on the new A, duplicating B alone hangs it on the
      // old A. Fresh ids in the root keep copy and original from sharing any.
      const copyOf = (layer: GraphicLayer): GraphicLayer => ({
        ...layer,
        id: copies.get(layer.id)!,
        root: withFreshIds(layer.root),
        parentId: layer.parentId && idIn(layer.parentId),
        trackMatte: layer.trackMatte && { ...layer.trackMatte, layerId: idIn(layer.trackMatte.layerId) },
      })
      // Each copy goes directly before its original.
      return {
        ...comp,
        layers: comp.layers.flatMap((layer) => (copies.has(layer.id) ? [copyOf(layer), layer] : layer)),
      }
    }),
})

const reorderLayer = command<SomeLayers & { toIndex: number }>({
  id: 'layer.reorder',
  label: 'Ebene anordnen',
  enabled: (doc, _view, { compId, toIndex, ...params }) => [
    () => checkLayers(doc, compId, layerIdsOf(params)),
    () => Number.isInteger(toIndex),
  ],
  run: (doc, { compId, toIndex, ...params }) =>
    updateComp(doc, compId, (comp) => {
      const ids = new Set(layerIdsOf(params))
      // Moved layers keep their order in the composition, whatever the order of the given ids.
      const moved = comp.layers.filter(({ id }) => ids.has(id))
      const others = comp.layers.filter(({ id }) => !ids.has(id))
      // toIndex counts among the layers that stay. With A, B, C, D, moving A to 2 gives B, C, A,
      // D; an index past the end is clamped, so 9 puts A last.
      return withLayers(comp, others.toSpliced(clamp(toIndex, 0, others.length), 0, ...moved))
    }),
})

const renameLayer = layerCommand<{ name: string }>({
  id: 'layer.rename',
  label: 'Ebene umbenennen',
  // Blanks alone are no name, but a valid name is stored untrimmed.
  needs: ({ name }) => isFilledText(name) && name.trim() !== '',
  change: (layer, { name }) => (layer.name === name ? layer : { ...layer, name }),
})

const SWITCHES = ['visible', 'solo', 'locked', 'shy', 'fx', 'collapse', 'motionBlur']

const switchLayer = command<SomeLayers & { switch: keyof LayerSwitches; value: boolean }>({
  id: 'layer.switch',
  label: 'Ebenenschalter',
  menu: ['Ebene', 'Schalter'],
  enabled: (doc, _view, params) => [
    // A locked layer must be unlocked, and may be hidden.
    () => checkLayers(doc, params.compId, layerIdsOf(params), true),
    () => SWITCHES.includes(params.switch as string) && typeof params.value === 'boolean',
  ],
  run: (doc, { compId, switch: name, value, ...params }) =>
    updateLayers(doc, compId, layerIdsOf(params), (layer) =>
      layer.switches[name] === value ? layer : { ...layer, switches: { ...layer.switches, [name]: value } },
    ),
})

const MATTE_MODES: readonly MatteMode[] = ['alpha', 'alphaInverted', 'luma', 'lumaInverted']

const setMatte = layerCommand<{ matte?: TrackMatte | null }>({
  id: 'layer.matte.set',
  label: 'Spurmatte setzen',
  // A missing matte passes and means removal. A malformed one is refused with false, and one that
  // names the layer itself or a layer not in this composition with a message.
  needs: ({ layerId, matte }, { comp }) =>
    matte == null ||
    (isRecord(matte) &&
      MATTE_MODES.includes(matte.mode as MatteMode) &&
      ((matte.layerId !== layerId && findLayer(comp, matte.layerId) !== null) || REFUSALS.layer)),
  change(layer, { matte }) {
    const old = layer.trackMatte
    const isSame = matte ? old?.layerId === matte.layerId && old.mode === matte.mode : !old
    // Takes over just these two fields, so that extra ones in the parameters are not stored.
    const trackMatte = matte ? { layerId: matte.layerId, mode: matte.mode } : null
    return isSame ? layer : { ...layer, trackMatte }
  },
})

const setBlendMode = layerCommand<{ mode: BlendMode }>({
  id: 'layer.blendMode',
  label: 'Mischmodus',
  needs: ({ mode }) => isBlendMode(mode),
  change: (layer, { mode }) => (layer.blendMode === mode ? layer : { ...layer, blendMode: mode }),
})

export const layerCommands = [
  deleteLayers,
  duplicateLayers,
  reorderLayer,
  renameLayer,
  switchLayer,
  setMatte,
  setBlendMode,
]
