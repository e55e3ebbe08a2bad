import type { GraphicLeaf, GraphicValue, ShapeItemKind, ValueFieldSpec } from '@/common/graphics'

export interface ChoiceOption {
  value: string
  label: string
  title?: string
}

export type ParamKind =
  'text' | 'font' | 'weight' | 'select' | 'toggle' | 'stops' | 'dashes' | 'value' | 'color' | 'point'

interface RowBase {
  /** Match names from the layer's root; every command finds the property by it. */
  path: string
  name: string
  depth: number
  uid: string
}

/** What a group row of a text can do. */
export type TextRowMenu =
  | { kind: 'text' }
  | { kind: 'animator'; animatorId: string }
  | { kind: 'selector'; animatorId: string; selectorId: string }

export interface ShapeRowItem {
  path: string
  kind: ShapeItemKind | null
  enabled: boolean
  /** Among its siblings. */
  index: number
  count: number
}

export interface GroupRow extends RowBase {
  kind: 'group'
  menu?: TextRowMenu
  shape?: {
    /** Where new items go. */
    addTo?: string
    item?: ShapeRowItem
  }
}

export interface PropertyRow extends RowBase {
  kind: 'prop'
  prop: GraphicLeaf
  /** Jumps from key to key. */
  held: boolean
  /** Keys that can't turn into the next one. */
  heldKeys?: ReadonlySet<string>
  /** Without one, the value itself says how it is edited. */
  paramKind?: ParamKind
  options?: readonly ChoiceOption[]
  /** Written by a switch in place of 0 and 1. */
  toggleValues?: readonly [off: string, on: string]
  field?: ValueFieldSpec
  /** Of a weight: the font that it belongs to. */
  fontProp?: GraphicLeaf
  /** What is shown at a time, where that isn't the value itself. */
  shownAt?: (t: number) => GraphicValue
}

export type PropertyTreeRow = GroupRow | PropertyRow
