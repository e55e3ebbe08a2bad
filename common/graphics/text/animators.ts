/*
 * Lists what a text animator can change and reads a layer's animators at a given time into plain
 * values. Each animator is a group under text/animators with two subgroups: its properties are
 * cleaned against the defaults in the list, and its selectors are read by textSelectorAt. Damaged
 * or unknown entries are dropped or replaced, so one bad leaf does not lose the whole animator.
 */
import { ticksToSeconds } from '@/common/time'
import { propertyValueAt } from '../keys/value'
import { finiteOr } from '../model/checks'
import { childGroups, findGroup, isPropertyGroup } from '../model/tree'
import type { GraphicGroup, GraphicLayer, GraphicValue } from '../model/types'
import { type TextSelector, textSelectorAt } from './selectors'

/** What a text animator can change; the defaults leave a letter as it is. */
export const TEXT_ANIMATOR_PROPERTIES = [
  { name: 'position', label: 'Position', default: [0, 0] },
  { name: 'scale', label: 'Skalierung', default: [100, 100] },
  { name: 'rotation', label: 'Drehung', default: 0 },
  { name: 'opacity', label: 'Deckkraft', default: 100 },
  { name: 'tracking', label: 'Laufweite', default: 0 },
  { name: 'blur', label: 'Weichzeichnen', default: 0 },
  { name: 'strokeWidth', label: 'Konturstärke', default: 0 },
  { name: 'fillColor', label: 'Füllfarbe', default: '#ff3b30' },
  { name: 'strokeColor', label: 'Konturfarbe', default: '#ff3b30' },
] as const satisfies readonly { name: string; label: string; default: GraphicValue }[]

/**
 * Derived from the list above, with the literal defaults widened: 0 becomes number, a colour
 * becomes string, a pair becomes [number, number]. Each name is optional, as an animator holds
 * just what it animates.
 */
export type TextAnimatorValues = {
  [Property in (typeof TEXT_ANIMATOR_PROPERTIES)[number] as Property['name']]?: Property['default'] extends number
    ? number
    : Property['default'] extends string
      ? string
      : [number, number]
}

export interface TextAnimator {
  properties: TextAnimatorValues
  selectors: TextSelector[]
  /** Drives the selectors that change by themselves. */
  tSeconds: number
}

/**
 * The default decides the type. Lists are mended part by part and cut to the default's length: for
 * [0, 0], a value of [5, 'x', 9] becomes [5, 0].
 */
function cleaned(fallback: GraphicValue, value: GraphicValue): unknown {
  if (typeof fallback === 'string') return typeof value === 'string' ? value : fallback
  if (!Array.isArray(fallback)) return finiteOr(value, fallback)
  const given = Array.isArray(value) ? value : []
  return fallback.map((part, index) => finiteOr(given[index], part))
}

function textAnimatorPropertiesAt(group: GraphicGroup, t: number): TextAnimatorValues {
  const values: Record<string, unknown> = {}
  for (const entry of group.children) {
    const known = TEXT_ANIMATOR_PROPERTIES.find(({ name }) => name === entry.matchName)
    // Of two leaves with the same name the first one counts.
    if (!known || isPropertyGroup(entry) || known.name in values) continue
    values[known.name] = cleaned(known.default, propertyValueAt(entry, t))
  }
  // Names without a leaf stay absent; no default is filled in for them.
  return values
}

export const textAnimatorGroups = ({ root }: Pick<GraphicLayer, 'root'>): GraphicGroup[] =>
  childGroups(findGroup(findGroup(root, 'text'), 'animators'))

export const animatorSelectors = (animator: GraphicGroup) => findGroup(animator, 'selectors')
export const animatorProperties = (animator: GraphicGroup) => findGroup(animator, 'properties')

export const textAnimatorsAt = (layer: Pick<GraphicLayer, 'root'>, t: number): TextAnimator[] =>
  textAnimatorGroups(layer).map((animator) => {
    // May be null in an incomplete animator, which then has no properties but keeps its selectors.
    const properties = animatorProperties(animator)
    return {
      properties: properties ? textAnimatorPropertiesAt(properties, t) : {},
      selectors: childGroups(animatorSelectors(animator)).flatMap((group) => textSelectorAt(group, t) ?? []),
      tSeconds: ticksToSeconds(t),
    }
  })
