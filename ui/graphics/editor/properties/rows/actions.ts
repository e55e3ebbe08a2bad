/*
 * Builds the entries of the row menus as plain data: every entry carries the id and parameters of
 * a command, and nothing is run here. Text rows get entries for animators and selectors, shape
 * rows get entries for adding, arranging and converting items. The builders differ in whether a
 * command takes one target or a list, so the parameter names must match the command. A shape added
 * at the top, under `contents`, is sent without a parent path.
 */
import {
  animatorProperties,
  findLeafProperty,
  type GraphicLayer,
  PATH_CONVERTIBLE_KINDS,
  SHAPE_FAMILY_LABELS,
  SHAPE_KINDS,
  type ShapeItemFamily,
  type ShapeItemKind,
  TEXT_ANIMATOR_PROPERTIES,
  TEXT_SELECTOR_KIND_LABELS,
  textAnimatorGroups,
} from '@/common/graphics'
import type { ShapeRowItem, TextRowMenu } from './types'

/**
 * The id selects the command and `params` is typed loosely, so the compiler does not check that
 * the two fit together.
 */
interface RowCommand {
  id: string
  params: object
}

export interface RowMenuItem {
  key: string
  label: string
  disabled?: boolean
  danger?: boolean
  command: RowCommand
}

/** What can be animated: by a new animator, or by the given one too. */
export function textAnimatorMenuItems(
  compId: string,
  layer: GraphicLayer,
  animatorId?: string,
): RowMenuItem[] {
  // No id, or one that the layer does not have, leaves `properties` null, and then no entry is
  // disabled. With a known animator, the properties it already has are disabled, so none is added
  // twice. Which command is used depends on the id alone.
  const animator = textAnimatorGroups(layer).find(({ matchName }) => matchName === animatorId)
  const properties = animator ? animatorProperties(animator) : null
  return TEXT_ANIMATOR_PROPERTIES.map(({ name, label }) => ({
    key: name,
    label,
    disabled: properties !== null && findLeafProperty(properties, name) !== null,
    command: animatorId
      ? {
          id: 'text.animator.addProperty',
          params: { compId, layerId: layer.id, animatorId, properties: [name] },
        }
      : { id: 'text.animator.add', params: { compId, layerIds: [layer.id], properties: [name] } },
  }))
}

/**
 * One entry for each kind of selector, in the order of the label table; the kind is both the key
 * of the entry and a parameter.
 */
export const selectorMenuItems = (compId: string, layerId: string, animatorId: string): RowMenuItem[] =>
  Object.entries(TEXT_SELECTOR_KIND_LABELS).map(([kind, label]) => ({
    key: kind,
    label,
    command: { id: 'text.selector.add', params: { compId, layerId, animatorId, kind } },
  }))

/**
 * A row of kind `text` stands for the text itself and has nothing to remove, hence null. An
 * animator row removes the whole animator, and the remaining kind just its own selector, for which
 * both ids are needed.
 */
export function removeMenuCommand(compId: string, layerId: string, menu: TextRowMenu): RowCommand | null {
  if (menu.kind === 'text') return null
  const { animatorId } = menu
  return menu.kind === 'animator'
    ? { id: 'text.animator.remove', params: { compId, layerId, animatorIds: [animatorId] } }
    : {
        id: 'text.selector.remove',
        params: { compId, layerId, animatorId, selectorIds: [menu.selectorId] },
      }
}

/**
 * The order of this table is the order of the groups in the menu.
 */
const FAMILIES = Object.keys(SHAPE_FAMILY_LABELS) as ShapeItemFamily[]
/**
 * Likewise the order of the entries inside each family.
 */
const KINDS = Object.keys(SHAPE_KINDS) as ShapeItemKind[]

/** New contents by family; the command knows where each kind belongs among its siblings. */
export const shapeAddMenuGroups = (
  compId: string,
  { id }: GraphicLayer,
  parentPath: string,
): { label: string; items: RowMenuItem[] }[] =>
  FAMILIES.map((family) => ({
    label: SHAPE_FAMILY_LABELS[family],
    items: KINDS.filter((kind) => SHAPE_KINDS[kind].family === family).map((kind) => ({
      key: kind,
      label: SHAPE_KINDS[kind].label,
      command: {
        id: 'shape.item.add',
        params: {
          compId,
          layerIds: [id],
          kind,
          ...(parentPath !== 'contents' && { parentPath }),
        },
      },
    })),
  }))

/**
 * `index` and `count` describe the place of the item among its siblings, and `toIndex` is counted
 * the same way. Of three items, the first can only go down, to 1, and the last only up, to 1; the
 * disabled states keep `toIndex` from leaving 0 to `count - 1`.
 */
export function shapeItemMenuItems(
  compId: string,
  layerId: string,
  { path, kind, index, count }: ShapeRowItem,
): RowMenuItem[] {
  const on = { compId, layerId }
  // Commands that can take several items get a list of paths, the others a single `itemPath`.
  const all = { ...on, itemPaths: [path] }
  const one = { ...on, itemPath: path }
  // The label doubles as the key, so two entries of this menu must not share a label.
  const item = (label: string, id: string, params: object, more: Partial<RowMenuItem> = {}): RowMenuItem => ({
    key: label,
    label,
    command: { id, params },
    ...more,
  })
  return [
    item('Duplizieren', 'shape.item.duplicate', all),
    item('Entfernen', 'shape.item.remove', all, { danger: true }),
    item('Gruppieren', 'shape.group', all),
    item('Gruppierung aufheben', 'shape.ungroup', all, { disabled: kind !== 'group' }),
    item('Nach oben', 'shape.item.reorder', { ...one, toIndex: index - 1 }, { disabled: index === 0 }),
    item(
      'Nach unten',
      'shape.item.reorder',
      { ...one, toIndex: index + 1 },
      { disabled: index === count - 1 },
    ),
    item('In Bézierpfad konvertieren', 'shape.toPath', one, {
      disabled: !kind || !PATH_CONVERTIBLE_KINDS.includes(kind),
    }),
  ]
}
