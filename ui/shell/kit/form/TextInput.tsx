import type { ComponentProps } from 'react'
import { cx, FIELD_LABEL_CLASS, inputClass } from '../classes'

interface TextInputProps extends Omit<ComponentProps<'input'>, 'size' | 'onChange'> {
  size?: NonNullable<Parameters<typeof inputClass>[0]>['size']
  /** Stands above it. */
  label?: string
  onChange: (text: string) => void
}

/** One line of text; it is as wide as there is room unless classes say otherwise. */
export function TextInput({ size = 'sm', label, className, onChange, ...rest }: TextInputProps) {
  const input = (
    <input
      {...rest}
      onChange={({ target }) => onChange(target.value)}
      className={cx(inputClass({ size, fullWidth: !className }), className)}
    />
  )
  if (!label) return input
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the input is inside
    <label>
      <span className={FIELD_LABEL_CLASS}>{label}</span>
      {input}
    </label>
  )
}
