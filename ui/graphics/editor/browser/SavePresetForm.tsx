/*
 * Asks for a preset's name in a small inline form and hands it over trimmed, or reports that the
 * user gave up. The name lives here until it is submitted.
 */
import { useState } from 'react'
import { IconButton, inputClass, SmallButton } from '@/ui/shell/kit'

interface SavePresetFormProps {
  initialName: string
  onSave: (name: string) => void
  onCancel: () => void
}

export function SavePresetForm({ initialName, onSave, onCancel }: SavePresetFormProps) {
  const [name, setName] = useState(initialName)
  const trimmed = name.trim()
  return (
    <form
      className="flex items-center gap-1"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        if (trimmed) onSave(trimmed)
      }}
    >
      <input
        autoFocus
        aria-label="Name der Vorgabe"
        placeholder="Name der Vorgabe"
        value={name}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={(event) => {
          // Keeps typed keys from handlers further up, where they could act as shortcuts.
          event.stopPropagation()
          if (event.key === 'Escape') onCancel()
        }}
        className={inputClass({ size: 'xs' })}
      />
      <SmallButton variant="primary" type="submit" disabled={!trimmed}>
        Sichern
      </SmallButton>
      <IconButton icon="close" size="xs" iconSize={16} title="Abbrechen" onClick={onCancel} />
    </form>
  )
}
