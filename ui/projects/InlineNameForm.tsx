/*
 * Asks for a folder name in one line and leaves creating or renaming to its caller. The field
 * keeps the text as typed, while each render derives from it the name that is submitted.
 */
import { useEffect, useState } from 'react'
import { asFolderName } from '@/common/names'
import { Button, TextInput, useTask } from '@/ui/shell/kit'
import { projectFolders } from './folders'

interface InlineNameFormProps {
  initial?: string
  placeholder?: string
  onSubmit: (name: string) => Promise<void>
  onCancel: () => void
}

export function InlineNameForm({ initial = '', placeholder, onSubmit, onCancel }: InlineNameFormProps) {
  const [text, setText] = useState(initial)
  const name = asFolderName(text)
  const { busy, run } = useTask()
  // What was wrong with a name goes with it.
  useEffect(() => projectFolders.forgetError, [])
  return (
    <form
      className="flex min-w-0 items-center gap-1.5"
      onSubmit={(event) => {
        event.preventDefault()
        // The button is disabled just for an empty name; a second Enter while onSubmit still runs
        // is stopped by busy.
        if (name && !busy) void run(() => onSubmit(name))
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        // Handlers further up would otherwise take the same Escape and close more than this form.
        event.stopPropagation()
        onCancel()
      }}
    >
      <TextInput
        autoFocus
        aria-label="Name des Ordners"
        placeholder={placeholder}
        value={text}
        onFocus={({ target }) => target.select()}
        onChange={setText}
        size="xs"
        className="w-56 min-w-0"
      />
      <Button type="submit" disabled={!name}>
        OK
      </Button>
      <Button variant="ghost" onClick={onCancel}>
        Abbrechen
      </Button>
    </form>
  )
}
