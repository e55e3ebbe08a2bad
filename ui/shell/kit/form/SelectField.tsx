/*
 * Lets a Dropdown be used like a native select. Options come as records, plain values or option
 * elements, and all are brought into one list of records. Values are matched and reported as text,
 * as a select does it, while the Dropdown beneath still compares the original values. The two
 * choice components add a label beside or above and pass on the bare value instead of an event.
 */
import { Children, isValidElement, type ReactNode } from 'react'
import { cx, FIELD_LABEL_CLASS } from '../classes'
import { LabeledRow } from './choices'
import { Dropdown, type DropdownOption, type DropdownProps, type IconLike } from './Dropdown'

type Plain = string | number | boolean
type OptionRecord = DropdownOption<Plain | null>

interface SelectFieldProps
  extends Omit<DropdownProps<Plain | null>, 'onChange' | 'options' | 'value' | 'icon'> {
  value: Plain | null | undefined
  /**
   * Only target.value exists on this event. Numbers and booleans arrive as text, 3 as "3" and
   * false as "false", and null as an empty string.
   */
  onChange: (event: { target: { value: string } }) => void
  options?: readonly (OptionRecord | Plain)[]
  fullWidth?: boolean
  icon?: IconLike
  /** `<option>` elements in place of `options`. */
  children?: ReactNode
}

const asText = (value: unknown) => (value == null ? '' : String(value))

interface OptionChild {
  value?: Plain
  children?: ReactNode
  icon?: IconLike
  title?: string
  disabled?: boolean
  label?: string
}

/**
 * Walks into fragments and other wrappers and returns their options as one flat list; a wrapper's
 * own props, such as the label of an optgroup, are dropped.
 */
const collectOptions = (children: ReactNode): OptionRecord[] =>
  Children.toArray(children).flatMap((child) => {
    if (!isValidElement<OptionChild>(child)) return []
    const { value, children: content, icon, title, disabled } = child.props
    if (child.type !== 'option') return collectOptions(content)
    // JSX splits mixed content into parts: a 3 followed by " px" is joined to "3 px". An option
    // without a value uses this text as its value; an empty value is kept.
    const label = Array.isArray(content) ? content.join('') : content
    return [{ value: value ?? asText(label), label, icon, title, disabled }]
  })

/** A drop-down with the interface of a plain selection list. */
export function SelectField(props: SelectFieldProps) {
  const { value, onChange, options, fullWidth = true, className, icon, width, children, ...rest } = props
  // Given options win over children, even when the list is empty.
  const records: OptionRecord[] = options
    ? options.map((option) =>
        typeof option === 'object' ? option : { value: option, label: String(option) },
      )
    : collectOptions(children)
  const withIcons = icon ? records.map((option) => ({ ...option, icon: option.icon ?? icon })) : records
  // Matching as text lets "3" find the option 3, and null or undefined find one whose value is
  // empty. The option's own value then goes to the Dropdown, whose strict comparison would miss
  // the caller's.
  const selected = withIcons.find((option) => asText(option.value) === asText(value))
  return (
    <Dropdown<Plain | null>
      {...rest}
      value={selected ? selected.value : undefined}
      options={withIcons}
      onChange={(option) => onChange({ target: { value: asText(option.value) } })}
      className={cx(fullWidth && 'w-full', className)}
      width={width ?? (fullWidth ? 'w-56' : 'w-44')}
    />
  )
}

interface ChoiceRowProps<Value extends string>
  extends Omit<SelectFieldProps, 'onChange' | 'children' | 'value'> {
  label: string
  value: Value | number | null | undefined
  /**
   * The type is only asserted: what arrives is the option's text, so a number comes as a string
   * here too.
   */
  onChange: (value: Value) => void
}

/** A label with the field in which one of a few is chosen. */
export const ChoiceRow = <Value extends string = string>({
  label,
  onChange,
  ...field
}: ChoiceRowProps<Value>) => (
  <LabeledRow label={label}>
    <SelectField
      fullWidth={false}
      aria-label={label}
      {...field}
      onChange={({ target }) => onChange(target.value as Value)}
    />
  </LabeledRow>
)

/** The same with the label above its field, as in dialogs. */
export const ChoiceField = <Value extends string = string>({
  label,
  onChange,
  ...field
}: ChoiceRowProps<Value>) => (
  <div>
    <span className={FIELD_LABEL_CLASS}>{label}</span>
    <SelectField aria-label={label} {...field} onChange={({ target }) => onChange(target.value as Value)} />
  </div>
)
