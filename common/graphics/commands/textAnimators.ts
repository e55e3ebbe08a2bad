import { clamp } from '@/common/basics'
import { isFilledText, isIdList } from '../model/checks'
import { findComp, findLayer } from '../model/document'
import { makeGraphicId } from '../model/ids'
import { childGroups, makeProperty, makePropertyGroup, updateGroup } from '../model/tree'
import type { GraphicDocument, GraphicGroup, GraphicLayer } from '../model/types'
import {
  animatorProperties,
  animatorSelectors,
  TEXT_ANIMATOR_PROPERTIES,
  textAnimatorGroups,
} from '../text/animators'
import { makeTextAnimator, makeTextSelector, nextAnimatorName } from '../text/create'
import { type SelectorKind, TEXT_SELECTOR_KIND_LABELS } from '../text/selectors'
import { checkLayers, firstRefusal, REFUSALS } from './guards'
import { command, type Verdict } from './registry'
import { updateLayer, updateLayers } from './updates'

const MENU = ['Animation', 'Text animieren']
const TAKEN = 'ID bereits vergeben'

interface OneLayer {
  compId: string
  layerId: string
}

type Given<Params> = { readonly [Name in keyof Params]?: unknown }

export function checkTextLayers(doc: GraphicDocument, compId: unknown, layerIds: unknown): Verdict {
  return firstRefusal(
    () => Array.isArray(layerIds),
    () => checkLayers(doc, compId, layerIds as unknown[]),
    () =>
      (layerIds as string[]).every((id) => findLayer(findComp(doc, compId)!, id)!.kind === 'text') ||
      'Nur Textebenen haben Textanimatoren',
  )
}

const layerOf = (doc: GraphicDocument, { compId, layerId }: Given<OneLayer>) =>
  findLayer(findComp(doc, compId)!, layerId)!

const animatorOf = (doc: GraphicDocument, params: Given<OneLayer & { animatorId: string }>) =>
  textAnimatorGroups(layerOf(doc, params)).find(({ matchName }) => matchName === params.animatorId)

const checkAnimator = (doc: GraphicDocument, params: Given<OneLayer & { animatorId: string }>): Verdict =>
  firstRefusal(
    () => checkTextLayers(doc, params.compId, [params.layerId]),
    () => isFilledText(params.animatorId),
    () => animatorOf(doc, params) !== undefined || 'Animator nicht gefunden',
  )

const isPropertyList = (value: unknown) =>
  Array.isArray(value) && value.every((name) => TEXT_ANIMATOR_PROPERTIES.some((known) => known.name === name))

const updateAnimators = (
  layer: GraphicLayer,
  change: (group: GraphicGroup | null) => GraphicGroup | null,
): GraphicLayer =>
  updateGroup(layer, 'text', (text) => {
    const own = text ?? makePropertyGroup('text', 'Text')
    const { root } = updateGroup({ root: own }, 'animators', change)
    return root === own ? text : root
  })

const updateAnimator = (
  layer: GraphicLayer,
  animatorId: string,
  change: (animator: GraphicGroup) => GraphicGroup,
): GraphicLayer =>
  updateAnimators(layer, (group) => {
    if (!group) return group
    const index = group.children.findIndex(({ matchName }) => matchName === animatorId)
    const next = change(group.children[index] as GraphicGroup)
    return next === group.children[index] ? group : { ...group, children: group.children.with(index, next) }
  })

const without = (group: GraphicGroup | null, ids: readonly string[]): GraphicGroup | null => {
  const children = group?.children.filter(({ matchName }) => !ids.includes(matchName))
  return children?.length === group?.children.length ? group : { ...group!, children: children! }
}

export const appendAnimator = (layer: GraphicLayer, animator: GraphicGroup): GraphicLayer =>
  updateAnimators(layer, (old) => {
    const group = old ?? makePropertyGroup('animators', 'Animatoren')
    return { ...group, children: [...group.children, animator] }
  })

const addAnimator = command<{
  compId: string
  layerIds: readonly string[]
  properties: readonly string[]
  animatorId?: string
}>({
  id: 'text.animator.add',
  label: 'Animator hinzufügen',
  menu: MENU,
  enabled: (doc, _view, { compId, layerIds, properties, animatorId }) =>
    firstRefusal(
      () => checkTextLayers(doc, compId, layerIds),
      () => isPropertyList(properties),
      () =>
        animatorId === undefined || (isFilledText(animatorId) && new Set(layerIds as string[]).size === 1),
      () => !animatorOf(doc, { compId, layerId: (layerIds as string[])[0], animatorId }) || TAKEN,
    ),
  run: (doc, { compId, layerIds, properties, animatorId }) =>
    updateLayers(doc, compId, layerIds, (layer) =>
      appendAnimator(layer, makeTextAnimator(nextAnimatorName(layer), properties, animatorId)),
    ),
})

const removeAnimators = command<OneLayer & { animatorIds: readonly string[] }>({
  id: 'text.animator.remove',
  label: 'Animator entfernen',
  menu: MENU,
  enabled: (doc, _view, { compId, layerId, animatorIds }) =>
    firstRefusal(
      () => checkTextLayers(doc, compId, [layerId]),
      () => isIdList(animatorIds),
    ),
  run: (doc, { compId, layerId, animatorIds }) =>
    updateLayer(doc, compId, layerId, (layer) =>
      updateAnimators(layer, (group) => without(group, animatorIds)),
    ),
})

const addProperties = command<OneLayer & { animatorId: string; properties: readonly string[] }>({
  id: 'text.animator.addProperty',
  label: 'Eigenschaft hinzufügen',
  menu: MENU,
  enabled: (doc, _view, params) =>
    firstRefusal(
      () => checkAnimator(doc, params),
      () => isPropertyList(params.properties),
    ),
  run: (doc, { compId, layerId, animatorId, properties }) =>
    updateLayer(doc, compId, layerId, (layer) =>
      updateAnimator(layer, animatorId, (animator) => {
        const known = animatorProperties(animator)?.children ?? []
        const added = TEXT_ANIMATOR_PROPERTIES.filter(
          ({ name }) => properties.includes(name) && !known.some(({ matchName }) => matchName === name),
        )
        if (added.length === 0) return animator
        return updateGroup({ root: animator }, 'properties', (old) => {
          const group = old ?? makePropertyGroup('properties', 'Eigenschaften')
          const leaves = added.map((property) =>
            makeProperty(property.name, property.label, property.default),
          )
          return { ...group, children: [...group.children, ...leaves] }
        }).root
      }),
    ),
})

const reorderAnimator = command<OneLayer & { animatorId: string; toIndex: number }>({
  id: 'text.animator.reorder',
  label: 'Animator anordnen',
  menu: MENU,
  enabled: (doc, _view, params) =>
    firstRefusal(
      () => checkAnimator(doc, params),
      () => Number.isInteger(params.toIndex),
    ),
  run: (doc, { compId, layerId, animatorId, toIndex }) =>
    updateLayer(doc, compId, layerId, (layer) =>
      updateAnimators(layer, (group) => {
        const from = group!.children.findIndex(({ matchName }) => matchName === animatorId)
        const to = clamp(toIndex, 0, group!.children.length - 1)
        if (from === to) return group
        return {
          ...group!,
          children: group!.children.toSpliced(from, 1).toSpliced(to, 0, group!.children[from]!),
        }
      }),
    ),
})

const addSelector = command<OneLayer & { animatorId: string; kind: SelectorKind; selectorId?: string }>({
  id: 'text.selector.add',
  label: 'Auswahl hinzufügen',
  menu: MENU,
  enabled: (doc, _view, params) =>
    firstRefusal(
      () => checkAnimator(doc, params),
      () => Object.hasOwn(TEXT_SELECTOR_KIND_LABELS, String(params.kind)),
      () => params.selectorId === undefined || isFilledText(params.selectorId),
      () => {
        const selectors = childGroups(animatorSelectors(animatorOf(doc, params)!))
        return !selectors.some(({ matchName }) => matchName === params.selectorId) || TAKEN
      },
    ),
  run: (doc, { compId, layerId, animatorId, kind, selectorId = makeGraphicId('ts') }) =>
    updateLayer(doc, compId, layerId, (layer) =>
      updateAnimator(
        layer,
        animatorId,
        (animator) =>
          updateGroup({ root: animator }, 'selectors', (old) => {
            const group = old ?? makePropertyGroup('selectors', 'Auswahlen')
            return { ...group, children: [...group.children, makeTextSelector(kind, selectorId)] }
          }).root,
      ),
    ),
})

const removeSelectors = command<OneLayer & { animatorId: string; selectorIds: readonly string[] }>({
  id: 'text.selector.remove',
  label: 'Auswahl entfernen',
  menu: MENU,
  enabled: (doc, _view, params) =>
    firstRefusal(
      () => checkAnimator(doc, params),
      () => isIdList(params.selectorIds) || REFUSALS.value,
    ),
  run: (doc, { compId, layerId, animatorId, selectorIds }) =>
    updateLayer(doc, compId, layerId, (layer) =>
      updateAnimator(
        layer,
        animatorId,
        (animator) =>
          updateGroup({ root: animator }, 'selectors', (group) => without(group, selectorIds)).root,
      ),
    ),
})

export const textAnimatorCommands = [
  addAnimator,
  removeAnimators,
  addProperties,
  reorderAnimator,
  addSelector,
  removeSelectors,
]
