import { useState } from 'react'
import { alone, PlainButton, useTypedText } from '@/ui/shell/kit'

interface InlineTextProps {
  value: string
  placeholder: string
  label: string
  onCommit: (text: string) => void
}

/** A text that a click turns into a field. */
export function InlineText({ value, placeholder, label, onCommit }: InlineTextProps) {
  const [isOpen, setOpen] = useState(false)
  const field = useTypedText(value, onCommit)
  if (!isOpen)
    return (
      <PlainButton
        title="Klicken zum Bearbeiten"
        aria-label={`${label}: ${value || placeholder}`}
        onClick={alone(() => setOpen(true))}
        className={`block max-w-full truncate text-left ${value ? '' : 'text-muted italic'}`}
      >
        {value || placeholder}
      </PlainButton>
    )
  return (
    <input
      {...field}
      autoFocus
      aria-label={label}
      onClick={(event) => event.stopPropagation()}
      onBlur={(event) => {
        field.onBlur(event)
        setOpen(document.activeElement === event.target)
      }}
      className="w-full rounded border border-accent bg-surface-2 px-1 outline-none"
    />
  )
}
