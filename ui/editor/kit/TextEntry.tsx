import { useTypedText } from '@/ui/shell/kit'

interface Props {
  initial: string
  label: string
  title?: string
  /** Gets what differs from the former text. */
  onCommit(text: string): void
  onClose(left: React.FocusEvent): void
  className: string
}

/** A short text in its place while it is changed: Enter and leaving the field keep it, Escape does not. */
export function TextEntry({ initial, label, title, onCommit, onClose, className }: Props) {
  const field = useTypedText(initial, (text) => {
    if (text.trim() && text.trim() !== initial) onCommit(text.trim())
  })
  return (
    <input
      {...field}
      autoFocus
      title={title}
      aria-label={label}
      onFocus={({ target }) => {
        field.onFocus()
        target.select()
      }}
      onBlur={(event) => {
        field.onBlur(event)
        if (document.activeElement !== event.target) onClose(event)
      }}
      className={`rounded border border-accent bg-surface outline-none ${className}`}
    />
  )
}
