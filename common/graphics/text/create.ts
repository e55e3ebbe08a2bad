/*
 * Builds new text animators and selectors as property groups, and finds names for them. The
 * parameter table holds what each kind of selector starts with; textSelectorAt reads the same leaf
 * names back and has its own fallbacks, so a renamed parameter must change in both places. A new
 * animator gets one range selector and the chosen properties at their defaults.
 */
import { nextNumbered } from '@/common/names'
import { makeGraphicId } from '../model/ids'
import { findLeafProperty, makeProperty, makePropertyGroup } from '../model/tree'
import type { GraphicGroup, GraphicLayer, GraphicValue } from '../model/types'
import { TEXT_ANIMATOR_PROPERTIES, textAnimatorGroups } from './animators'
import { type SelectorKind, TEXT_SELECTOR_KIND_LABELS } from './selectors'

/**
 * The name is a leaf of its own inside the animator, next to the selectors and properties.
 */
export const ANIMATOR_NAME = '_name'

interface SelectorParam {
  name: string
  label: string
  default: GraphicValue
  /** A setting of the selector: it has one value and no keys. */
  fixed?: true
}

/**
 * The mode is passed in because it is the one shared setting whose default differs between the
 * kinds.
 */
const shared = (mode: string): readonly SelectorParam[] => [
  { name: 'basedOn', label: 'Basierend auf', default: 'characters', fixed: true },
  { name: 'mode', label: 'Modus', default: mode, fixed: true },
]
/**
 * New selectors all begin with seed 0, so chance differs between them only after someone changes
 * it.
 */
const seed: SelectorParam = { name: 'seed', label: 'Zufallswert', default: 0, fixed: true }

/** What a selector can be told, in the order in which it shows it. */
export const SELECTOR_PARAMS: Readonly<Record<SelectorKind, readonly SelectorParam[]>> = {
  range: [
    { name: 'start', label: 'Anfang', default: 0 },
    { name: 'end', label: 'Ende', default: 100 },
    { name: 'offset', label: 'Versatz', default: 0 },
    { name: 'units', label: 'Einheit', default: 'percent', fixed: true },
    ...shared('add'),
    { name: 'amount', label: 'Stärke', default: 100 },
    { name: 'shape', label: 'Verlauf', default: 'square', fixed: true },
    { name: 'easeHigh', label: 'Weich oben', default: 0 },
    { name: 'easeLow', label: 'Weich unten', default: 0 },
    { name: 'randomize', label: 'Zufällige Reihenfolge', default: 0, fixed: true },
    seed,
  ],
  wiggly: [
    // Added to a range that takes hold of all letters, it would move none.
    ...shared('intersect'),
    { name: 'maxAmount', label: 'Größte Stärke', default: 100 },
    { name: 'minAmount', label: 'Kleinste Stärke', default: -100 },
    { name: 'wigglesPerSecond', label: 'Bewegungen pro Sekunde', default: 2 },
    { name: 'correlation', label: 'Zusammenhang', default: 50 },
    { name: 'temporalPhase', label: 'Zeitliche Phase', default: 0 },
    { name: 'spatialPhase', label: 'Räumliche Phase', default: 0 },
    { name: 'lockDimensions', label: 'Achsen gemeinsam', default: 0, fixed: true },
    seed,
  ],
}

/**
 * The id serves as the group's name in the tree, so several selectors of one kind can lie side by
 * side. The 'kind' leaf is what textSelectorAt needs to tell them apart. The fixed mark is not
 * written to the leaf and has to be looked up in SELECTOR_PARAMS.
 */
export const makeTextSelector = (kind: SelectorKind, id = makeGraphicId('ts')): GraphicGroup =>
  makePropertyGroup(id, TEXT_SELECTOR_KIND_LABELS[kind], [
    makeProperty('kind', 'Art', kind),
    ...SELECTOR_PARAMS[kind].map((param) => makeProperty(param.name, param.label, param.default)),
  ])

/** An animator that takes hold of the whole text until its selector says otherwise. */
export function makeTextAnimator(
  name: string,
  properties: readonly string[],
  id = makeGraphicId('ta'),
): GraphicGroup {
  // Filtering the known list, not the request, drops unknown and repeated names and keeps one
  // order: ['opacity', 'position', 'position'] gives position, then opacity.
  const animated = TEXT_ANIMATOR_PROPERTIES.filter((known) => properties.includes(known.name))
  return makePropertyGroup(id, name, [
    makeProperty(ANIMATOR_NAME, 'Name', name),
    makePropertyGroup('selectors', 'Auswahlen', [makeTextSelector('range')]),
    makePropertyGroup(
      'properties',
      'Eigenschaften',
      animated.map((property) => makeProperty(property.name, property.label, property.default)),
    ),
  ])
}

export function animatorName(animator: GraphicGroup): string {
  // Falls back to the name of the group where the leaf is missing or holds no string; an empty
  // string is kept as it is.
  const name = findLeafProperty(animator, ANIMATOR_NAME)?.value
  return typeof name === 'string' ? name : animator.name
}

/**
 * Compares the names that animatorName gives, so renamed animators count under their new name.
 */
export const nextAnimatorName = (layer: Pick<GraphicLayer, 'root'>): string =>
  nextNumbered(
    'Animator',
    textAnimatorGroups(layer).map((animator) => ({ name: animatorName(animator) })),
  )
