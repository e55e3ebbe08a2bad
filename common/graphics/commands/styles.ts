/*
 * Switches layer styles on or off and resets them to their defaults. Both commands work through
 * `changeStyle`, which finds the group of a style and puts the changed one back in its place. As
 * it also creates what is missing, the commands ask `hasStyle` beforehand wherever a layer without
 * the style should stay as it is.
 */
import {
  findGroup,
  findLeafProperty,
  makeProperty,
  makePropertyGroup,
  replaceChild,
  updateGroup,
  withChildren,
} from '../model/tree'
import type { GraphicGroup, GraphicLayer } from '../model/types'
import type { LayerStyleName, LayerStyleParam } from '../styles/definitions'
import {
  findLayerStyle,
  makeStyleGroup,
  STYLE_ENABLED,
  STYLES_GROUP,
  takesLayerStyles,
} from '../styles/styles'
import { layersCommand } from './define'
import { withDefaults } from './effects'

interface OfStyle {
  style: LayerStyleName
}

/** Changes one style of a layer, which gets it when it is missing. */
export const changeStyle = (
  layer: GraphicLayer,
  style: LayerStyleName,
  change: (group: GraphicGroup) => GraphicGroup,
): GraphicLayer =>
  updateGroup(layer, STYLES_GROUP, (old) => {
    const styles = old ?? makePropertyGroup(STYLES_GROUP, 'Ebenenstile')
    const index = styles.children.findIndex(({ matchName }) => matchName === style)
    // A missing style is made with its defaults and changed before it joins the list, so the
    // caller's change sees a complete group in both cases.
    return index < 0
      ? { ...styles, children: [...styles.children, change(makeStyleGroup(style))] }
      : replaceChild(styles, index, change(styles.children[index] as GraphicGroup))
  })

export function withSwitch(group: GraphicGroup, value: number): GraphicGroup {
  const leaf = findLeafProperty(group, STYLE_ENABLED)
  if (!leaf) return { ...group, children: [makeProperty(STYLE_ENABLED, 'Aktiv', value), ...group.children] }
  // Keys count as a difference even when the value matches, since they could switch the style at
  // other times. Writing the value removes them.
  if (leaf.value === value && leaf.keys.length === 0) return group
  return replaceChild(group, group.children.indexOf(leaf), { ...leaf, value, keys: [] })
}

const hasStyle = ({ root }: GraphicLayer, style: string) =>
  findGroup(findGroup(root, STYLES_GROUP), style) !== null

const isStyle = ({ style }: { style?: unknown }) =>
  findLayerStyle(style) !== undefined || 'Unbekannter Ebenenstil'

const enableStyle = layersCommand<OfStyle & { enabled: boolean }>({
  id: 'style.enable',
  label: 'Ebenenstil ein- oder ausschalten',
  needs: (params) => [() => isStyle(params), () => typeof params.enabled === 'boolean'],
  change(layer, { style, enabled }) {
    // Switching off a style that the layer lacks would otherwise add it merely to set it to 0.
    if (!takesLayerStyles(layer.kind) || (!enabled && !hasStyle(layer, style))) return layer
    return changeStyle(layer, style, (group) => withSwitch(group, enabled ? 1 : 0))
  },
})

/** With all its values as they come with the style, also those that it lacks. */
function asNew(group: GraphicGroup, params: readonly LayerStyleParam[]): GraphicGroup {
  const { children } = withDefaults(group, params)
  // The defaults only reach leaves that exist, so parameters without one are collected here by
  // name and appended with their own default.
  const missing = params.filter(({ name }) => !group.children.some(({ matchName }) => matchName === name))
  const added = missing.map((param) => makeProperty(param.name, param.label, param.default))
  return withChildren(group, [...children, ...added])
}

const resetStyle = layersCommand<OfStyle>({
  id: 'style.reset',
  label: 'Ebenenstil zurücksetzen',
  needs: isStyle,
  // The assertion holds because `needs` has already found the style.
  change: (layer, { style }) =>
    hasStyle(layer, style)
      ? changeStyle(layer, style, (group) => asNew(group, findLayerStyle(style)!.params))
      : layer,
})

export const styleCommands = [enableStyle, resetStyle]
