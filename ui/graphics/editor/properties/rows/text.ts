/*
 * Builds the rows of a text layer: its typography first, then each animator with its selectors and
 * properties. `textRows` goes through the known fields in a fixed order and takes each from the
 * layer's text group or, failing that, from the text's source. The list is flat and `depth` marks
 * the nesting: fields and animators at 1, selectors and animated properties at 2, the settings of
 * a selector at 3. Paths are put together from match names, and the `menu` on a heading carries
 * the ids that its commands need.
 */
import {
  ANIMATOR_NAME,
  animatorProperties,
  animatorSelectors,
  childGroups,
  findGroup,
  findLeafProperty,
  type GraphicGroup,
  type GraphicLayer,
  type GraphicLeaf,
  isPropertyGroup,
  isTextField,
  propertyValueAt,
  TEXT_ANIMATOR_PROPERTIES,
  TEXT_FIELD_LABELS,
  TEXT_SELECTOR_KIND_LABELS,
  textFieldEditorSpec,
  textFieldPropertyValue,
  textSourceProperty,
  textStyleAt,
} from '@/common/graphics'
import { ANIMATOR_FIELDS, selectorFieldSpec } from './fields'
import { groupRow, propertyRow } from './leaf'
import { ALIGN_OPTIONS, CAPS_OPTIONS, SELECTOR_OPTIONS } from './options'
import type { PropertyRow, PropertyTreeRow } from './types'

/** In the order in which people set a text. */
const FIELD_ORDER = (
  'content font weight italic size tracking leading baselineShift color strokeColor strokeWidth ' +
  'strokeOverFill caps align indentLeft indentRight indentFirst spaceBefore spaceAfter'
).split(' ')

/**
 * The layer's own leaf wins over the source's. Null means that neither has the field.
 */
const fieldOf = (layer: GraphicLayer, group: GraphicGroup | null, field: string): GraphicLeaf | null =>
  findLeafProperty(group, field) ?? textSourceProperty(layer, `text/${field}`)

type Editor = Partial<PropertyRow>

/**
 * Fields that need more than a number field. Those not listed get a number field if their value is
 * a number, and otherwise nothing, so that the value decides.
 */
const EDITORS: Readonly<Record<string, Editor>> = {
  content: { paramKind: 'text' },
  font: { paramKind: 'font' },
  weight: { paramKind: 'weight' },
  align: { paramKind: 'select', options: ALIGN_OPTIONS },
  caps: { paramKind: 'select', options: CAPS_OPTIONS },
  italic: { paramKind: 'toggle', toggleValues: ['normal', 'italic'] },
  strokeOverFill: { paramKind: 'toggle' },
}

function editorOf(layer: GraphicLayer, group: GraphicGroup | null, prop: GraphicLeaf): Editor {
  const { matchName: field, keys, value } = prop
  // Which weights there are depends on the font, so the font's property goes along, from the
  // source if the layer has none. The spread makes a new object and leaves the shared entry as it
  // is.
  if (field === 'weight') return { ...EDITORS.weight, fontProp: fieldOf(layer, group, 'font') ?? undefined }
  if (EDITORS[field]) return EDITORS[field]
  if (typeof value !== 'number') return {}
  const spec = textFieldEditorSpec(field)
  // Without keys the spec stays whole, with its label for zero.
  if (field !== 'leading' || keys.length === 0) return { field: spec }
  // An animated distance has a number at every time, also between automatic ones.
  const { zeroLabel: _, ...leading } = spec
  // The minimum of 0.1 keeps out the zero that stands for the automatic distance.
  return {
    field: { ...leading, min: 0.1 },
    // Reads the distance from the style worked out for that time and not from the keys, so an
    // automatic one comes out as a number as well.
    shownAt: (t) => textFieldPropertyValue('leading', textStyleAt(layer, t).leading),
  }
}

function selectorRows(
  layer: GraphicLayer,
  animator: GraphicGroup,
  animatorPath: string,
  depth: number,
): PropertyTreeRow[] {
  // Counts each kind by itself and in order: range, wiggly, range become 1, 1 and 2. The numbers
  // follow the position, so they shift when an earlier selector of that kind goes.
  const counts = new Map<string, number>()
  return childGroups(animatorSelectors(animator)).flatMap((selector): PropertyTreeRow[] => {
    const kind = String(findLeafProperty(selector, 'kind')?.value ?? '')
    const count = (counts.get(kind) ?? 0) + 1
    counts.set(kind, count)
    // A kind without a label falls back to the selector's own name.
    const label = (TEXT_SELECTOR_KIND_LABELS as Record<string, string>)[kind] ?? selector.name
    const path = `${animatorPath}/selectors/${selector.matchName}`
    // The unit decides the field of the numbers below: `start` is edited in '%' at first and, with
    // 'index', in whole steps without a unit. It is read at time 0 whatever time is shown.
    const units = findLeafProperty(selector, 'units')
    const rows = selector.children.flatMap((leaf) => {
      const name = leaf.matchName
      // The kind is already told by the heading, so it gets no row.
      if (isPropertyGroup(leaf) || name === 'kind') return []
      // Options come first, then the two switches by name; everything else is taken for a number.
      const options = SELECTOR_OPTIONS[name]
      const editor: Editor = options
        ? { paramKind: 'select', options }
        : name === 'randomize' || name === 'lockDimensions'
          ? { paramKind: 'toggle' }
          : { field: selectorFieldSpec(name, units ? propertyValueAt(units, 0) : undefined) }
      return propertyRow(layer, leaf, { path: `${path}/${name}`, depth: depth + 1, ...editor })
    })
    const menu = {
      kind: 'selector' as const,
      animatorId: animator.matchName,
      selectorId: selector.matchName,
    }
    return [groupRow(selector.uid, path, `${label} ${count}`, depth, { menu }), ...rows]
  })
}

function animatorRows(layer: GraphicLayer, animator: GraphicGroup): PropertyTreeRow[] {
  const path = `text/animators/${animator.matchName}`
  const given = findLeafProperty(animator, ANIMATOR_NAME)?.value
  const properties = (animatorProperties(animator)?.children ?? []).flatMap((leaf) => {
    if (isPropertyGroup(leaf)) return []
    const name = leaf.matchName
    // A property that the table doesn't know still gets a row, under its own name.
    const known = TEXT_ANIMATOR_PROPERTIES.find((property) => property.name === name)
    return propertyRow(layer, leaf, {
      path: `${path}/properties/${name}`,
      name: known?.label ?? leaf.name,
      depth: 2,
      field: ANIMATOR_FIELDS[name],
    })
  })
  // The name given by the user counts only if it is a text that isn't empty. Selectors come before
  // the properties that they act on.
  return [
    groupRow(animator.uid, path, typeof given === 'string' && given ? given : animator.name, 1, {
      menu: { kind: 'animator', animatorId: animator.matchName },
    }),
    ...selectorRows(layer, animator, path, 2),
    ...properties,
  ]
}

/** The typography of a text layer and what animates it; fields that only its source has are there too. */
export function textRows(layer: GraphicLayer): PropertyTreeRow[] {
  const group = findGroup(layer.root, 'text')
  // Fields of the layer that the fixed order doesn't name are added at the end so that they don't
  // vanish. `box` is left out on purpose, and subgroups such as the animators aren't fields.
  const more = (group?.children ?? [])
    .filter((entry) => !isPropertyGroup(entry))
    .map(({ matchName }) => matchName)
    .filter((name) => name !== 'box' && !FIELD_ORDER.includes(name))
  const fields = [...FIELD_ORDER, ...more].flatMap((field) => {
    const prop = fieldOf(layer, group, field)
    if (!prop) return []
    return propertyRow(layer, prop, {
      path: `text/${field}`,
      name: isTextField(field) ? TEXT_FIELD_LABELS[field] : prop.name,
      depth: 1,
      ...editorOf(layer, group, prop),
    })
  })
  // A layer without a text group still gets its heading, with an id made from the layer's.
  return [
    groupRow(group?.uid ?? `${layer.id}:text`, 'text', 'Text', 0, { menu: { kind: 'text' } }),
    ...fields,
    ...childGroups(findGroup(group, 'animators')).flatMap((animator) => animatorRows(layer, animator)),
  ]
}
