/*
 * Renders one labelled field, as a single line for the kind 'line' and as a text area for the
 * others. For lists, LINES turns entries into text and back, while the typed text is remembered
 * beside the value.
 */
import { useId, useState } from 'react'
import type { DetailsField } from '@/common/details'
import { cx, inputClass, TextInput } from '@/ui/shell/kit'
import { LINES } from './fields'

interface FieldInputProps {
  field: Pick<DetailsField, 'label' | 'kind'>
  value: unknown
  onChange: (value: unknown) => void
}

export function FieldInput({ field: { label, kind }, value, onChange }: FieldInputProps) {
  const id = useId()
  const lines = kind === 'list' || kind === 'people' ? LINES[kind] : null
  const shown = lines ? lines.write(value as never) : String(value ?? '')
  // A list drops unfinished lines at once; the one that is being typed has to stay.
  const [typed, setTyped] = useState(shown)
  // Typed text stays while it means the same as the value: 'a' with a line break after it still
  // reads as ['a']. If the value changes from elsewhere, the two differ and the value wins. Fields
  // that are no lists show the value itself.
  const current = lines && lines.write(lines.read(typed) as never) === shown ? typed : shown
  const change = (text: string) => {
    setTyped(text)
    onChange(lines ? lines.read(text) : text)
  }
  return (
    <div className={cx('flex flex-col gap-1', kind !== 'line' && 'col-span-full')}>
      <label htmlFor={id} className="text-xs text-muted">
        {lines ? `${label} (${lines.hint})` : label}
      </label>
      {kind === 'line' ? (
        <TextInput id={id} value={current} onChange={change} size="xs" />
      ) : (
        <textarea
          id={id}
          rows={3}
          value={current}
          onChange={(event) => change(event.target.value)}
          className={cx(inputClass({ size: 'xs' }), 'h-auto! resize-y py-1.5')}
        />
      )}
    </div>
  )
}
