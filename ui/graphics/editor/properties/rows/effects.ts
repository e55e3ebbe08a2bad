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
import { propertyRow } from './leaf'
import { effectParamEditor, styleParamEditor } from './params'
import type { GroupRow, PropertyTreeRow } from './types'

export const UNKNOWN_EFFECT = 'Unbekannter Effekt'

const heading = (group: GraphicGroup, path: string, name: string, depth: number): GroupRow => ({
  kind: 'group',
  path,
  name,
  depth,
  uid: group.uid,
})

const unsupportedName = (effectId: string) =>
  effectId ? `${effectId} (${effectLabel(effectId) ?? UNKNOWN_EFFECT})` : UNKNOWN_EFFECT

export function effectRows(layer: GraphicLayer): PropertyTreeRow[] {
  const group = findEffectsGroup(layer)
  const instances = childGroups(group)
  if (!group || instances.length === 0) return []
  return [
    heading(group, EFFECTS_GROUP, 'Effekte', 0),
    ...instances.flatMap((instance): PropertyTreeRow[] => {
      const effectId = effectIdOf(instance)
      const spec = findGraphicEffect(effectId)
      const path = `${EFFECTS_GROUP}/${instance.matchName}`
      const title = heading(instance, path, spec?.label ?? unsupportedName(effectId), 1)
      if (!spec) return [title]
      const params = instance.children.flatMap((leaf) => {
        if (isPropertyGroup(leaf) || leaf.matchName.startsWith('_')) return []
        const param = spec.params.find(({ name }) => name === leaf.matchName)
        return propertyRow(layer, leaf, {
          path: `${path}/${leaf.matchName}`,
          name: param?.label ?? leaf.name,
          depth: 2,
          ...(param && effectParamEditor(param)),
        })
      })
      return [title, ...params]
    }),
  ]
}

/** Only the styles that are on: the others are switched on in the effect controls. */
export function styleRows(layer: GraphicLayer): PropertyTreeRow[] {
  const group = findGroup(layer.root, STYLES_GROUP)
  const enabled = childGroups(group).filter((style) => {
    const value = findLeafProperty(style, STYLE_ENABLED)?.value
    return value !== undefined && value !== 0
  })
  if (!group || enabled.length === 0) return []
  return [
    heading(group, STYLES_GROUP, 'Ebenenstile', 0),
    ...enabled.flatMap((style): PropertyTreeRow[] => {
      const known = findLayerStyle(style.matchName)
      const path = `${STYLES_GROUP}/${style.matchName}`
      const params = style.children.flatMap((leaf) => {
        if (isPropertyGroup(leaf) || leaf.matchName === STYLE_ENABLED) return []
        const param = known?.params.find(({ name }) => name === leaf.matchName)
        return propertyRow(layer, leaf, {
          path: `${path}/${leaf.matchName}`,
          name: param?.label ?? leaf.name,
          depth: 2,
          ...(param && styleParamEditor(param)),
        })
      })
      return [heading(style, path, known?.label ?? style.name, 1), ...params]
    }),
  ]
}
