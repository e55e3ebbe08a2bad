import { useState } from 'react'

interface Props {
  name: string
  onRename(name: string): void
}

export function TrackName({ name, onRename }: Props) {
  const [text, setText] = useState<string | null>(null)
  if (text === null) {
    return (
      <button
        type="button"
        title="Click to rename"
        onClick={() => setText(name)}
        className="min-w-0 flex-1 truncate rounded px-1 text-left text-[12px] font-medium hover:bg-text/8"
      >
        {name}
      </button>
    )
  }
  const commit = () => {
    const trimmed = text.trim()
    if (trimmed && trimmed !== name) onRename(trimmed)
    setText(null)
  }
  return (
    <input
      autoFocus
      value={text}
      aria-label="Spurname"
      onFocus={(event) => event.target.select()}
      onChange={(event) => setText(event.target.value)}
      onBlur={commit}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter') commit()
        if (event.key === 'Escape') setText(null)
      }}
      className="h-5 min-w-0 flex-1 rounded border border-accent bg-surface px-1 text-[12px] outline-none"
    />
  )
}
