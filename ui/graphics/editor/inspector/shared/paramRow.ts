import { isPseudoPropertyPath, type ValueFieldSpec } from '@/common/graphics'
import type { ChoiceOption, ParamKind, PropertyRow } from '../../properties'

/** One value as a line of a form, on whatever layer it is. */
export interface ParamRow {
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

/** A row of the timeline as a line of a form. */
export const paramRowOf = (
  { path, name, held, paramKind = 'value', field, options, toggleValues }: PropertyRow,
  label = name,
): ParamRow => ({
  label,
  path,
  kind: paramKind,
  held: held || paramKind === 'toggle',
  keyframeable: !isPseudoPropertyPath(path),
  field,
  options,
  toggleValues,
})
