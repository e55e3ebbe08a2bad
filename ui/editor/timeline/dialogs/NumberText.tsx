import type { ComponentProps } from 'react'
import { clamp, hundredths } from '@/common/basics'
import { FIELD_LABEL_CLASS, inputClass, NumberInput } from '@/ui/shell/kit'

interface Props extends Omit<ComponentProps<typeof NumberInput>, 'onChange' | 'value'> {
  label: string
  value: number
  /** What text that is no number stands for. */
  fallback: number
  onChange(value: number): void
}

/** A number that can be cleared and typed anew: what was made of the text is seen once the field is left. */
export const NumberText = ({ label, value, fallback, onChange, ...field }: Props) => (
  <label className="flex-1">
    <span className={FIELD_LABEL_CLASS}>{label}</span>
    <NumberInput
      {...field}
      value={hundredths(value)}
      onFocus={(event) => event.target.select()}
      onChange={({ target }) => {
        const typed = Number.parseFloat(target.value)
        onChange(clamp(Number.isNaN(typed) ? fallback : typed, field.min ?? -Infinity, field.max ?? Infinity))
      }}
      className={inputClass({ size: 'sm' })}
    />
  </label>
)
