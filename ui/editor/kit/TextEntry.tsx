import { useState } from 'react'

interface Props {
  initial: string
  /** What it is. */
  label: string
  title?: string
  /** Gets what differs from the former text. */
  onCommit(text: string): void
  onClose(): void
  className: string
}

/** A short text in its place while it is changed: Enter and leaving the field keep it, Escape does not. */
export function TextEntry({ initial, label, title, onCommit, onClose, className }: Props) {
  const [text, setText] = useState(initial)
  const commit = (goesOn = false) => {
    const next = text.trim()
    if (next && next !== initial) onCommit(next)
    if (!goesOn) onClose()
  }
  return (
    <input
      autoFocus
      value={text}
      title={title}
      aria-label={label}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setText(event.target.value)}
      // Whoever saves goes on writing.
      onBlur={({ target }) => commit(document.activeElement === target)}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter') commit()
        if (event.key === 'Escape') onClose()
      }}
      className={`rounded border border-accent bg-surface outline-none ${className}`}
    />
  )
}
