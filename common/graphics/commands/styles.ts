import { valuesEqual } from '../model/checks'
import {
  findLeafProperty,
  isPropertyGroup,
  makeProperty,
  makePropertyGroup,
  updateGroup,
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
import { firstRefusal } from './guards'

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
    if (index < 0) return { ...styles, children: [...styles.children, change(makeStyleGroup(style))] }
    const next = change(styles.children[index] as GraphicGroup)
    return next === styles.children[index] ? old : { ...styles, children: styles.children.with(index, next) }
  })

export function withSwitch(group: GraphicGroup, value: number): GraphicGroup {
  const leaf = findLeafProperty(group, STYLE_ENABLED)
  if (!leaf) return { ...group, children: [makeProperty(STYLE_ENABLED, 'Aktiv', value), ...group.children] }
  if (leaf.value === value && leaf.keys.length === 0) return group
  return {
    ...group,
    children: group.children.map((entry) => (entry === leaf ? { ...leaf, value, keys: [] } : entry)),
  }
}

const hasStyle = (layer: GraphicLayer, style: string) =>
  (
    layer.root.children.find(({ matchName }) => matchName === STYLES_GROUP) as GraphicGroup | undefined
  )?.children.some(({ matchName }) => matchName === style) === true

const isStyle = ({ style }: { style?: unknown }) =>
  findLayerStyle(style) !== undefined || 'Unbekannter Ebenenstil'

const enableStyle = layersCommand<OfStyle & { enabled: boolean }>({
  id: 'style.enable',
  label: 'Ebenenstil ein- oder ausschalten',
  menu: ['Ebene', 'Ebenenstile'],
  needs: (params) =>
    firstRefusal(
      () => isStyle(params),
      () => typeof params.enabled === 'boolean',
    ),
  change(layer, { style, enabled }) {
    if (!takesLayerStyles(layer.kind) || (!enabled && !hasStyle(layer, style))) return layer
    return changeStyle(layer, style, (group) => withSwitch(group, enabled ? 1 : 0))
  },
})

function withDefaults(group: GraphicGroup, params: readonly LayerStyleParam[]): GraphicGroup {
  let changed = false
  const children = group.children.map((leaf) => {
    const param = params.find(({ name }) => name === leaf.matchName)
    if (!param || isPropertyGroup(leaf)) return leaf
    if (leaf.keys.length === 0 && valuesEqual(leaf.value, param.default)) return leaf
    changed = true
    return { ...leaf, value: param.default, keys: [] }
  })
  const missing = params.filter(({ name }) => !group.children.some(({ matchName }) => matchName === name))
  if (!changed && missing.length === 0) return group
  const added = missing.map((param) => makeProperty(param.name, param.label, param.default))
  return { ...group, children: [...children, ...added] }
}

const resetStyle = layersCommand<OfStyle>({
  id: 'style.reset',
  label: 'Ebenenstil zurücksetzen',
  menu: ['Ebene', 'Ebenenstile'],
  needs: isStyle,
  change: (layer, { style }) =>
    hasStyle(layer, style)
      ? changeStyle(layer, style, (group) => withDefaults(group, findLayerStyle(style)!.params))
      : layer,
})

export const styleCommands = [enableStyle, resetStyle]
