/*
 * Lets a property be edited with the control that effects use. `shownValue` turns the stored value
 * into the form that the control expects, and `change` turns the answer back into a stored value
 * and passes it to `set`.
 */
import { numberOr } from '@/common/basics'
import type { EffectParameter } from '@/common/effects'
import type { GraphicValue } from '@/common/graphics'
import { EffectParamControl } from '@/ui/editor/inspector'
import { cx } from '@/ui/shell/kit'
import type { PropertyRow } from '../rows'
import { editKey } from './editKey'
import type { EditorProps, SetValue } from './types'
import { useShownValue } from './useShownValue'

type ChoiceRow = Pick<PropertyRow, 'name' | 'paramKind' | 'options' | 'toggleValues'>

/**
 * With `toggleValues` only the second one is on, so 'italic' gives true and anything else false.
 * Without them, everything but 0, '0' and an empty text is on. A point becomes an object, with 0
 * for a missing coordinate.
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
  // Finds the axis that was changed: from [10, 20] to x 10 and y 35, x is the same, so `dim` is 1
  // and `dimValue` 35. If both differ, x is reported.
  const dim = Array.isArray(current) && current[0] === next[0] ? 1 : 0
  set(next, editKey('fx'), Array.isArray(current) ? { dim, dimValue: next[dim]! } : undefined)
}

interface ChoiceValueEditorProps extends Omit<EditorProps, 'name'> {
  row: ChoiceRow
}

/** Choices, switches and points, edited as on the effects of clips. */
export function ChoiceValueEditor({ row, property, set, locked }: ChoiceValueEditorProps) {
  const { name, paramKind, options = [], toggleValues } = row
  // A switch is read as held, since there is nothing between on and off.
  const value = useShownValue(property, paramKind === 'toggle')
  const type = paramKind === 'toggle' || paramKind === 'point' ? paramKind : 'select'
  const change = (next: unknown) => {
    if (type === 'point') return changePoint(next as object, value, set)
    // Writes the switch's own word if it has one, otherwise 1 or 0.
    set(
      type === 'toggle' ? (toggleValues?.[next ? 1 : 0] ?? (next ? 1 : 0)) : (next as string),
      editKey('fx'),
    )
  }
  // The cast hands the control a parameter with just these four fields. `COMPACT` is declared
  // further down, which works because it is read only when the component renders.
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
