import { useState } from 'react'
import { TextEntry } from '@/ui/editor/kit'
import { PlainButton } from '@/ui/shell/kit'

export function TrackName({ name, onRename }: { name: string; onRename(name: string): void }) {
  const [isEditing, setEditing] = useState(false)
  if (!isEditing) {
    return (
      <PlainButton
        title="Click to rename"
        onClick={() => setEditing(true)}
        className="min-w-0 flex-1 truncate rounded px-1 text-left text-[12px] font-medium hover:bg-text/8"
      >
        {name}
      </PlainButton>
    )
  }
  return (
    <TextEntry
      initial={name}
      label="Spurname"
      onCommit={onRename}
      onClose={() => setEditing(false)}
      className="h-5 min-w-0 flex-1 px-1 text-[12px]"
    />
  )
}
