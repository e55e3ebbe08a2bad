import { type ComponentPropsWithRef, type KeyboardEvent, useState } from 'react'

interface NumberInputProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'min' | 'max' | 'step'> {
  min?: number
  max?: number
  step?: number
}

const setText = Object.getOwnPropertyDescriptor(globalThis.HTMLInputElement?.prototype ?? {}, 'value')?.set

/** A field for numbers. The browser's own refuses the comma or the point, as its language has it; this one takes both. */
export function NumberInput(props: NumberInputProps) {
  const { min, max, step = 1, value, onChange, onBlur, onKeyDown, ...rest } = props
  // While it is typed, "0." must not become "0".
  const [typed, setTyped] = useState<string | null>(null)
  const stepBy = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event)
    const direction = event.key === 'ArrowUp' ? 1 : event.key === 'ArrowDown' ? -1 : 0
    const field = event.currentTarget
    // What is kept once the field is left: Enter leaves it.
    if (event.key === 'Enter' && value === undefined && onBlur) field.blur()
    if (!direction || event.defaultPrevented || field.readOnly) return
    event.preventDefault()
    const next = (Number.parseFloat(field.value) || 0) + direction * step
    const inRange = Math.min(max ?? Number.POSITIVE_INFINITY, Math.max(min ?? Number.NEGATIVE_INFINITY, next))
    setText?.call(field, String(Number(inRange.toFixed(6))))
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  return (
    <input
      {...rest}
      {...(value !== undefined && { value: typed ?? value })}
      type="text"
      inputMode="decimal"
      autoComplete="off"
      onKeyDown={stepBy}
      onBlur={(event) => {
        setTyped(null)
        onBlur?.(event)
      }}
      onChange={(event) => {
        const field = event.target
        if (field.value.includes(',')) {
          const caret = field.selectionStart
          field.value = field.value.replaceAll(',', '.')
          field.setSelectionRange(caret, caret)
        }
        setTyped(field.value)
        onChange?.(event)
      }}
    />
  )
}
