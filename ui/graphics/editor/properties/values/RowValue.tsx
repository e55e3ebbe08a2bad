/*
 * Chooses the editor for a property row by its `paramKind` and connects it to the document. Most
 * editors write through `set`, which passes the change to `setOnTargets` for all places that are
 * meant; fonts and weights go through `textFontEdits` with the ids of the layers. Choices,
 * switches and points are handled here by translating the value for the control of the effects and
 * back. A row without a kind falls through to the editor that judges by the value.
 */
import { numberOr } from '@/common/basics'
import type { EffectParameter } from '@/common/effects'
import type { GraphicValue } from '@/common/graphics'
import { EffectParamControl } from '@/ui/editor/inspector'
import { cx } from '@/ui/shell/kit'
import type { GraphicEditor } from '../../editing'
import { FontRow, WeightRow } from '../fonts/FontRows'
import { textFontEdits } from '../fonts/fontEdits'
import { GradientStopsField } from '../gradient/GradientStopsField'
import type { KeyedValue } from '../keys/StopwatchButton'
import type { PropertyRow } from '../rows'
import { DashPatternField } from './DashPatternField'
import { editKey } from './editKey'
import { PropertyValueEditor } from './PropertyValueEditor'
import { SourceTextEditor } from './SourceTextEditor'
import { setOnTargets } from './setOnTargets'
import type { EditorProps, SetValue } from './types'
import { useShownValue } from './useShownValue'

type ChoiceRow = Pick<PropertyRow, 'name' | 'paramKind' | 'options' | 'toggleValues'>

/**
 * A switch with its own two words is on only at the second, so 'normal' gives false and 'italic'
 * true. Without such words 0, '0' and an empty text are off. A point that isn't stored as a list
 * shows as 0, 0.
 */
function shownValue({ paramKind, toggleValues }: ChoiceRow, value: GraphicValue): unknown {
  if (paramKind === 'toggle')
    return toggleValues ? value === toggleValues[1] : value !== 0 && value !== '0' && value !== ''
  if (paramKind !== 'point') return value
  const [x = 0, y = 0] = Array.isArray(value) ? value : []
  return { x, y }
}

function changePoint(point: { x?: unknown; y?: unknown }, current: GraphicValue, set: SetValue) {
  const next = [numberOr(point.x), numberOr(point.y)] as const
  // The control returns both coordinates, so the changed one is found by comparison: [10, 20]
  // turned into [10, 35] keeps x and gives `dim` 1. A change of both counts as one of x, though
  // `next` still holds both.
  const dim = Array.isArray(current) && current[0] === next[0] ? 1 : 0
  set(next, editKey('fx'), Array.isArray(current) ? { dim, dimValue: next[dim]! } : undefined)
}

interface ChoiceValueEditorProps extends Omit<EditorProps, 'name'> {
  row: ChoiceRow
}

/** Choices, switches and points, edited as on the effects of clips. */
function ChoiceValueEditor({ row, property, set, locked }: ChoiceValueEditorProps) {
  const { name, paramKind, options = [], toggleValues } = row
  // Read as held, as a switch can't be halfway between two keys.
  const value = useShownValue(property, paramKind === 'toggle')
  // Everything that is neither switch nor point is shown as a select, with an empty list if the
  // row brings no options.
  const type = paramKind === 'toggle' || paramKind === 'point' ? paramKind : 'select'
  const change = (next: unknown) => {
    if (type === 'point') return changePoint(next as object, value, set)
    // The `??` applies where the row has no `toggleValues`, and then 1 or 0 is stored.
    set(
      type === 'toggle' ? (toggleValues?.[next ? 1 : 0] ?? (next ? 1 : 0)) : (next as string),
      editKey('fx'),
    )
  }
  return (
    <div className={cx('min-w-0 flex-1', COMPACT)}>
      <EffectParamControl
        parameter={
          { name: property.matchName, displayName: name, type, options } as unknown as EffectParameter
        }
        value={shownValue(row, value)}
        disabled={locked}
        onChange={change}
      />
    </div>
  )
}

/** Controls that fit into a row of the timeline. */
const COMPACT =
  '[&_button[aria-haspopup]]:h-6 [&_button[aria-haspopup]]:rounded-md [&_button[aria-haspopup]]:px-2 [&_button[aria-haspopup]]:text-xs'

interface RowValueProps extends Omit<KeyedValue, 'property'> {
  row: PropertyRow
  getDoc: GraphicEditor['getDoc']
}

/** The editor that fits the value of a row; it changes all places that are meant. */
export function RowValue({ row, places, compId, run, getDoc, disabled: locked = false }: RowValueProps) {
  const { name, prop, paramKind, field, held, shownAt, fontProp } = row
  const fonts = textFontEdits(run, getDoc)
  // A function and not a list, so the places are asked for when a font is picked and not when the
  // row is drawn.
  const layerIds = () => places().map(({ layerId }) => layerId)
  // Resolves the places anew at each change too, so an edit reaches those that are meant at that
  // moment.
  const set: SetValue = (...change) => setOnTargets(compId, places(), run, getDoc)(...change)
  const common = { property: prop, name, set, locked }
  switch (paramKind) {
    case 'font':
      // The pick returns something to wait for, which `void` drops: the row doesn't wait for the
      // font.
      return <FontRow {...common} onPick={(font) => void fonts.pickFont(compId, layerIds(), font)} />
    case 'weight':
      return (
        <WeightRow
          {...common}
          fontProp={fontProp}
          onPick={(weight) => void fonts.pickWeight(compId, layerIds(), weight)}
        />
      )
    case 'text':
      return <SourceTextEditor {...common} />
    case 'stops':
      return <GradientStopsField {...common} />
    case 'dashes':
      return <DashPatternField {...common} />
    case 'select':
    case 'toggle':
    case 'point':
      // Gets the whole row, because the options and the two words of a switch are there and not in
      // `common`.
      return <ChoiceValueEditor {...common} row={row} />
    default:
      // Also takes the kinds without a case of their own, such as 'color' and 'value'. Only this
      // editor is given `field`, `held` and `shownAt`.
      return <PropertyValueEditor {...common} {...{ field, held, shownAt }} />
  }
}
