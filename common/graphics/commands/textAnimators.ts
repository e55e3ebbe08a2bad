/*
 * Edits the animators and selectors in the property tree of text layers. Each command states its
 * conditions in `needs`, and the non-null assertions in `change` rest on them. A change goes down
 * through nested helpers, from the layer to its text group, the animators, one animator and its
 * selectors, and new objects are handed back up the same way. Animators and selectors are found by
 * `matchName`, which holds their id.
 */
import { isFilledText, isIdList } from '../model/checks'
import { makeGraphicId } from '../model/ids'
import {
  childGroups,
  makeProperty,
  makePropertyGroup,
  movedTo,
  replaceChild,
  updateGroup,
  withChildren,
  withMore,
  withoutChildren,
} from '../model/tree'
import type { GraphicGroup, GraphicLayer } from '../model/types'
import {
  animatorProperties,
  animatorSelectors,
  TEXT_ANIMATOR_PROPERTIES,
  textAnimatorGroups,
} from '../text/animators'
import { makeTextAnimator, makeTextSelector, nextAnimatorName } from '../text/create'
import { type SelectorKind, TEXT_SELECTOR_KIND_LABELS } from '../text/selectors'
import { layerCommand, layersCommand } from './define'
import type { Needs } from './registry'

const TAKEN = 'ID bereits vergeben'

type Layers = readonly GraphicLayer[]

/**
 * Gives true or the reason for the refusal, which the command can pass on. An empty list counts as
 * fulfilled, because `every` holds for it.
 */
export const areTexts = (layers: Layers): Needs =>
  layers.every(({ kind }) => kind === 'text') || 'Nur Textebenen haben Textanimatoren'

/**
 * Looks in the first layer only, so the commands that take an id act on what was found there.
 */
const animatorOf = ([layer]: Layers, animatorId: unknown) =>
  textAnimatorGroups(layer!).find(({ matchName }) => matchName === animatorId)

const hasAnimator = (layers: Layers, animatorId: unknown): Needs => [
  () => areTexts(layers),
  () => isFilledText(animatorId),
  () => animatorOf(layers, animatorId) !== undefined || 'Animator nicht gefunden',
]

/**
 * Each name must stand in the table of known properties. An empty list passes, and so do repeated
 * names.
 */
const isPropertyList = (value: unknown) =>
  Array.isArray(value) && value.every((name) => TEXT_ANIMATOR_PROPERTIES.some((known) => known.name === name))

const updateAnimators = (
  layer: GraphicLayer,
  change: (group: GraphicGroup | null) => GraphicGroup | null,
): GraphicLayer =>
  updateGroup(layer, 'text', (text) => {
    // A layer without a text group gets a fresh one to work on. If the change leaves that group as
    // it was, the old value is returned, so that a change without effect doesn't leave an empty
    // text group behind.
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
    // The id must exist: for an unknown one the index is -1 and `change` would be called with
    // undefined. `hasAnimator` in the `needs` of the callers rules this out for the first layer.
    const index = group!.children.findIndex(({ matchName }) => matchName === animatorId)
    return replaceChild(group!, index, change(group!.children[index] as GraphicGroup))
  })

const updateSelectors = (
  layer: GraphicLayer,
  animatorId: string,
  change: (selectors: GraphicGroup | null) => GraphicGroup | null,
): GraphicLayer =>
  updateAnimator(layer, animatorId, (animator) => updateGroup({ root: animator }, 'selectors', change).root)

export const appendAnimator = (layer: GraphicLayer, animator: GraphicGroup): GraphicLayer =>
  updateAnimators(layer, (old) => withMore(old, 'animators', 'Animatoren', [animator]))

const addAnimator = layersCommand<{ properties: readonly string[]; animatorId?: string }>({
  id: 'text.animator.add',
  label: 'Animator hinzufügen',
  // An id of the caller's choice is accepted for a single layer only, since `change` would
  // otherwise put the same id into several layers. It must also be free among the animators of
  // that layer.
  needs: ({ properties, animatorId }, { layers }) => [
    () => areTexts(layers),
    () => isPropertyList(properties),
    () => animatorId === undefined || (isFilledText(animatorId) && new Set(layers).size === 1),
    () => !animatorOf(layers, animatorId) || TAKEN,
  ],
  // The name is worked out from the layer as it is before the new animator joins it.
  change: (layer, { properties, animatorId }) =>
    appendAnimator(layer, makeTextAnimator(nextAnimatorName(layer), properties, animatorId)),
})

const removeAnimators = layerCommand<{ animatorIds: readonly string[] }>({
  id: 'text.animator.remove',
  label: 'Animator entfernen',
  // Checks the form of the list alone, not whether the layer has animators with these ids.
  needs: ({ animatorIds }, { layers }) => [() => areTexts(layers), () => isIdList(animatorIds)],
  change: (layer, { animatorIds }) => updateAnimators(layer, (group) => withoutChildren(group, animatorIds)),
})

const addProperties = layerCommand<{ animatorId: string; properties: readonly string[] }>({
  id: 'text.animator.addProperty',
  label: 'Eigenschaft hinzufügen',
  needs: ({ animatorId, properties }, { layers }) => [
    () => hasAnimator(layers, animatorId),
    () => isPropertyList(properties),
  ],
  change: (layer, { animatorId, properties }) =>
    updateAnimator(layer, animatorId, (animator) => {
      const known = animatorProperties(animator)?.children ?? []
      // Filtering the table instead of the given list puts new properties in the order of the
      // table and adds a repeated name just once. With A already there, a request for C, B, B adds
      // one B and one C, in table order.
      const added = TEXT_ANIMATOR_PROPERTIES.filter(
        ({ name }) => properties.includes(name) && !known.some(({ matchName }) => matchName === name),
      )
      // Nothing new to add: the animator itself goes back, and no properties group is made for it.
      if (added.length === 0) return animator
      const leaves = added.map((property) => makeProperty(property.name, property.label, property.default))
      return updateGroup({ root: animator }, 'properties', (old) =>
        withMore(old, 'properties', 'Eigenschaften', leaves),
      ).root
    }),
})

const reorderAnimator = layerCommand<{ animatorId: string; toIndex: number }>({
  id: 'text.animator.reorder',
  label: 'Animator anordnen',
  // The index has to be a whole number, but its range isn't checked here; `movedTo` receives it as
  // given.
  needs: ({ animatorId, toIndex }, { layers }) => [
    () => hasAnimator(layers, animatorId),
    () => Number.isInteger(toIndex),
  ],
  change: (layer, { animatorId, toIndex }) =>
    updateAnimators(layer, (group) => withChildren(group!, movedTo(group!.children, animatorId, toIndex))),
})

const addSelector = layerCommand<{ animatorId: string; kind: SelectorKind; selectorId?: string }>({
  id: 'text.selector.add',
  label: 'Auswahl hinzufügen',
  needs: ({ animatorId, kind, selectorId }, { layers }) => [
    () => hasAnimator(layers, animatorId),
    () => Object.hasOwn(TEXT_SELECTOR_KIND_LABELS, String(kind)),
    () => selectorId === undefined || isFilledText(selectorId),
    () => {
      // Selector ids need to be unique within their animator; those of other animators aren't
      // compared. The assertion relies on `hasAnimator` above.
      const selectors = childGroups(animatorSelectors(animatorOf(layers, animatorId)!))
      return !selectors.some(({ matchName }) => matchName === selectorId) || TAKEN
    },
  ],
  // Without a given id a new one is made on each call, so a caller that must know the id
  // beforehand has to pass it.
  change: (layer, { animatorId, kind, selectorId = makeGraphicId('ts') }) =>
    updateSelectors(layer, animatorId, (old) =>
      withMore(old, 'selectors', 'Auswahlen', [makeTextSelector(kind, selectorId)]),
    ),
})

const removeSelectors = layerCommand<{ animatorId: string; selectorIds: readonly string[] }>({
  id: 'text.selector.remove',
  label: 'Auswahl entfernen',
  needs: ({ animatorId, selectorIds }, { layers }) => [
    () => hasAnimator(layers, animatorId),
    () => isIdList(selectorIds),
  ],
  // The selectors group may be null here, as an animator need not have one.
  change: (layer, { animatorId, selectorIds }) =>
    updateSelectors(layer, animatorId, (group) => withoutChildren(group, selectorIds)),
})

export const textAnimatorCommands = [
  addAnimator,
  removeAnimators,
  addProperties,
  reorderAnimator,
  addSelector,
  removeSelectors,
]
