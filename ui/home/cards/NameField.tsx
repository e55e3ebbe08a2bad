import { useState } from 'react'
import { alone } from '@/ui/shell/kit'

const LONGEST = 30

interface NameFieldProps {
  name: string
  onRename: (name: string) => void
  onClose: () => void
}

/** The name of a card while it is changed. */
export function NameField({ name, onRename, onClose }: NameFieldProps) {
  const [text, setText] = useState(name)
  return (
    <form
      className="min-w-0 flex-1"
      onSubmit={(event) => {
        event.preventDefault()
        const next = text.trim()
        if (next && next !== name) onRename(next)
        onClose()
      }}
    >
      <input
        autoFocus
        aria-label="Projektname"
        // Names that the application made can be longer; a slip in one must be mendable.
        maxLength={Math.max(LONGEST, name.length)}
        value={text}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setText(event.target.value)}
        onBlur={onClose}
        onClick={(event) => event.stopPropagation()}
        onKeyDown={alone((event) => {
          if (event.key === 'Escape') onClose()
        })}
        className="h-6 w-full rounded border border-accent bg-surface px-1.5 text-[13px] outline-none"
      />
    </form>
  )
}
