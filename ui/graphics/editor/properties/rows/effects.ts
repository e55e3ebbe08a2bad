/*
 * Builds the rows for the effects and the layer styles of a layer. Both have the same three
 * levels: a heading, one title for each effect or style, and its settings below. The specification
 * supplies labels and editors, while the layer supplies the values and their order. Effects are
 * listed whether known or not; styles appear only when switched on.
 */
import {
  childGroups,
  EFFECTS_GROUP,
  effectIdOf,
  effectLabel,
  findEffectsGroup,
  findGraphicEffect,
  findGroup,
  findLayerStyle,
  findLeafProperty,
  type GraphicGroup,
  type GraphicLayer,
  isPropertyGroup,
  STYLE_ENABLED,
  STYLES_GROUP,
} from '@/common/graphics'
import { groupRow, propertyRow } from './leaf'
import { effectParamEditor, styleParamEditor } from './params'
import type { PropertyRow, PropertyTreeRow } from './types'

export const UNKNOWN_EFFECT = 'Unbekannter Effekt'

/**
 * An effect without a specification is titled by its id, with a label in brackets if one is known
 * and the general text if not. An empty id leaves the general text alone.
 */
const unsupportedName = (effectId: string) =>
  effectId ? `${effectId} (${effectLabel(effectId) ?? UNKNOWN_EFFECT})` : UNKNOWN_EFFECT

/** What can be set of an effect or a style; `known` names it and says how it is edited. */
const settingRows = <Setting extends { name: string; label: string }>(
  layer: GraphicLayer,
  { children }: GraphicGroup,
  path: string,
  known: readonly Setting[] | undefined,
  editorOf: (setting: Setting) => Partial<PropertyRow>,
): PropertyRow[] =>
  children.flatMap((leaf) => {
    // Nested groups and names that begin with an underscore get no row.
    if (isPropertyGroup(leaf) || leaf.matchName.startsWith('_')) return []
    // A setting that the specification does not name keeps the name of its own leaf and gets no
    // editor from here.
    const setting = known?.find(({ name }) => name === leaf.matchName)
    return propertyRow(layer, leaf, {
      path: `${path}/${leaf.matchName}`,
      name: setting?.label ?? leaf.name,
      depth: 2,
      ...(setting && editorOf(setting)),
    })
  })

export function effectRows(layer: GraphicLayer): PropertyTreeRow[] {
  const group = findEffectsGroup(layer)
  const instances = childGroups(group)
  // Neither a missing nor an empty group leaves a lone heading behind.
  if (!group || instances.length === 0) return []
  return [
    groupRow(group.uid, EFFECTS_GROUP, 'Effekte', 0),
    ...instances.flatMap((instance): PropertyTreeRow[] => {
      const effectId = effectIdOf(instance)
      const spec = findGraphicEffect(effectId)
      const path = `${EFFECTS_GROUP}/${instance.matchName}`
      const title = groupRow(instance.uid, path, spec?.label ?? unsupportedName(effectId), 1)
      // Without a specification the title stands alone, and the settings of the effect are not
      // listed.
      return spec ? [title, ...settingRows(layer, instance, path, spec.params, effectParamEditor)] : [title]
    }),
  ]
}

/** Only the styles that are on: the others are switched on in the effect controls. */
export function styleRows(layer: GraphicLayer): PropertyTreeRow[] {
  const group = findGroup(layer.root, STYLES_GROUP)
  // A style without a switch value counts as off, just like one whose value is 0. The unanimated
  // `value` of the leaf is what is read here.
  const enabled = childGroups(group).filter((style) => {
    const value = findLeafProperty(style, STYLE_ENABLED)?.value
    return value !== undefined && value !== 0
  })
  if (!group || enabled.length === 0) return []
  return [
    groupRow(group.uid, STYLES_GROUP, 'Ebenenstile', 0),
    ...enabled.flatMap((style) => {
      // Unlike an unknown effect, an unknown style still lists its settings, under the names
      // stored in the layer.
      const known = findLayerStyle(style.matchName)
      const path = `${STYLES_GROUP}/${style.matchName}`
      return [
        groupRow(style.uid, path, known?.label ?? style.name, 1),
        ...settingRows(layer, style, path, known?.params, styleParamEditor),
      ]
    }),
  ]
}
