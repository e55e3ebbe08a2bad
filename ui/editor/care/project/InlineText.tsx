import { useState } from 'react'
import { alone, PlainButton } from '@/ui/shell/kit'

interface InlineTextProps {
  value: string
  placeholder: string
  label: string
  onCommit: (text: string) => void
}

/** A text that a click turns into a field. */
export function InlineText({ value, placeholder, label, onCommit }: InlineTextProps) {
  const [text, setText] = useState<string | null>(null)
  if (text === null)
    return (
      <PlainButton
        title="Klicken zum Bearbeiten"
        aria-label={`${label}: ${value || placeholder}`}
        onClick={alone(() => setText(value))}
        className={`block max-w-full truncate text-left ${value ? '' : 'text-muted italic'}`}
      >
        {value || placeholder}
      </PlainButton>
    )
  return (
    <input
      autoFocus
      aria-label={label}
      value={text}
      onClick={(event) => event.stopPropagation()}
      onChange={(event) => setText(event.target.value)}
      onBlur={({ target }) => {
        if (text !== value) onCommit(text)
        // Whoever saves goes on writing.
        if (document.activeElement !== target) setText(null)
      }}
      onKeyDown={alone((event) => {
        if (event.key === 'Enter') event.currentTarget.blur()
        if (event.key === 'Escape') setText(null)
      })}
      className="w-full rounded border border-accent bg-surface-2 px-1 outline-none"
    />
  )
}
