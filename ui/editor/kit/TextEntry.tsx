import { useRef, useState } from 'react'
import { leaveBeforePress } from '@/ui/shell/kit'

interface Props {
  initial: string
  label: string
  title?: string
  /** Gets what differs from the former text. */
  onCommit(text: string): void
  onClose(): void
  className: string
}

/** A short text in its place while it is changed: Enter and leaving the field keep it, Escape does not. */
export function TextEntry({ initial, label, title, onCommit, onClose, className }: Props) {
  /** A time may go on, and others may change a name: nobody means that by leaving the field. */
  const seen = useRef(initial)
  const [text, setText] = useState(initial)
  const commit = (goesOn = false) => {
    const next = text.trim()
    if (next && next !== seen.current) onCommit(next)
    seen.current = next
    if (!goesOn) onClose()
  }
  return (
    <input
      ref={leaveBeforePress}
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
