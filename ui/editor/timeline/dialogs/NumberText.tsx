import { type ComponentProps, useState } from 'react'
import { FIELD_LABEL_CLASS, inputClass, NumberInput } from '@/ui/shell/kit'

interface Props extends Omit<ComponentProps<typeof NumberInput>, 'onChange' | 'value'> {
  label: string
  value: number
  /** What text that is no number stands for. */
  fallback: number
  onChange(value: number): void
}

const clamp = (value: number, low: unknown, high: unknown) =>
  Math.min(Number(high ?? Number.POSITIVE_INFINITY), Math.max(Number(low ?? Number.NEGATIVE_INFINITY), value))

/** A number that can be cleared and typed anew: what stands in the field is the user's own text. */
export function NumberText({ label, value, fallback, onChange, ...field }: Props) {
  const [text, setText] = useState(String(Math.round(value * 100) / 100))
  return (
    <label className="flex-1">
      <span className={FIELD_LABEL_CLASS}>{label}</span>
      <NumberInput
        {...field}
        value={text}
        onFocus={(event) => event.target.select()}
        onChange={(event) => {
          setText(event.target.value)
          const typed = Number.parseFloat(event.target.value)
          onChange(clamp(Number.isFinite(typed) ? typed : fallback, field.min, field.max))
        }}
        className={inputClass({ size: 'sm' })}
      />
    </label>
  )
}
