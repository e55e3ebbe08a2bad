import { type GraphicLeaf, isPseudoPropertyPath, type ValueFieldSpec } from '@/common/graphics'
import type { ChoiceOption, ParamKind, PropertyRow } from '../../properties'

/** One value as a line of a form, on whatever layer it is. */
export interface ParamRow {
  name: string
  label: string
  path: string
  kind: ParamKind
  held: boolean
  /** Facts have no keys. */
  keyframeable: boolean
  field?: ValueFieldSpec
  options?: readonly ChoiceOption[]
  toggleValues?: PropertyRow['toggleValues']
}

export const paramRow = (
  leaf: GraphicLeaf,
  path: string,
  label: string,
  { paramKind = 'value', field, options }: Pick<PropertyRow, 'paramKind' | 'field' | 'options'>,
): ParamRow => ({
  name: leaf.matchName,
  label,
  path,
  kind: paramKind,
  held: paramKind === 'toggle',
  keyframeable: !isPseudoPropertyPath(path),
  field,
  options,
})

/** A row of the timeline as a line of a form. */
export const paramRowOf = (row: PropertyRow, label = row.name): ParamRow => ({
  ...paramRow(row.prop, row.path, label, row),
  held: row.held || row.paramKind === 'toggle',
  toggleValues: row.toggleValues,
})
