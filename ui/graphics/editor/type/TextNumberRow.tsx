/*
 * Renders one labelled number field for a text style field. It shows the shared value of the
 * selected texts and hands changes to the panel's setter together with a coalesce key and the
 * optional filter. Callers can replace label, value, mixed state and spec where the stored value
 * is not what should be shown, as with automatic line spacing.
 */
import { TEXT_FIELD_LABELS, type TextField, type TextStyle, textFieldEditorSpec } from '@/common/graphics'
import { cx, InlineNumberField, LabeledRow } from '@/ui/shell/kit'
import { useVisitKey } from '../properties'
import type { SetTextField, SharedStyle } from './targets'

interface TextNumberRowProps {
  /** In place of the field's own name. */
  label?: string
  field: Exclude<TextField, 'box'>
  shared: SharedStyle
  set: SetTextField
  disabled: boolean
  spec?: ReturnType<typeof textFieldEditorSpec>
  /** In place of the common value. */
  value?: number
  /**
   * Belongs with value: whoever replaces the number must also say whether the texts differ in it.
   */
  mixed?: boolean
  title?: string
  filter?: (style: TextStyle) => boolean
}

export function TextNumberRow(props: TextNumberRowProps) {
  const { field, shared, set, disabled, spec = textFieldEditorSpec(field), title, filter } = props
  const label = props.label ?? TEXT_FIELD_LABELS[field]
  const common = shared[field]
  // Nullish, so that a given 0 counts. A value that is no number, such as 'auto', reaches the
  // field as null.
  const value = props.value ?? common.value
  const visitKey = useVisitKey(`text-${field}`)
  return (
    <LabeledRow label={label} className={cx('min-h-7!', disabled && 'opacity-50')}>
      <span title={disabled ? title : undefined}>
        <InlineNumberField
          {...spec}
          ariaLabel={label}
          title={title}
          value={typeof value === 'number' ? value : null}
          mixed={props.mixed ?? common.mixed}
          disabled={disabled}
          onChange={(next) => set(field, next, visitKey(), filter)}
        />
      </span>
    </LabeledRow>
  )
}
