import { useEffect, useState } from 'react'
import { editorSettings, keyedCommands, onShortcutsDefined, shortcutLabel } from '@/ui/settings'
import { Button, cx } from '@/ui/shell/kit'
import { recordedShortcut } from './shortcutText'

export function ShortcutsSection() {
  const [shortcuts, setShortcuts] = useState(editorSettings.getAllShortcuts)
  const [recording, setRecording] = useState<string | null>(null)
  useEffect(() => onShortcutsDefined(() => setShortcuts(editorSettings.getAllShortcuts())), [])
  const refresh = () => setShortcuts(editorSettings.getAllShortcuts())

  useEffect(() => {
    if (!recording) return
    const onKey = (event: KeyboardEvent) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      if (event.key === 'Escape') {
        setRecording(null)
        return
      }
      const shortcut = recordedShortcut(event)
      if (!shortcut) return
      editorSettings.setShortcut(recording, shortcut)
      setShortcuts(editorSettings.getAllShortcuts())
      setRecording(null)
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [recording])

  return (
    <>
      <div className="mb-2 flex items-center justify-between">
        <p className="text-xs text-muted">Klicke auf eine Taste, um sie zu ändern.</p>
        <Button
          size="xs"
          variant="ghost"
          onClick={() => {
            editorSettings.resetShortcuts()
            refresh()
          }}
        >
          Alle zurücksetzen
        </Button>
      </div>
      {keyedCommands().map(({ id, label, furtherKeys = [] }) => (
        <div
          key={id}
          className={cx(
            'flex h-9 items-center justify-between gap-4 rounded-lg px-2 text-[13px]',
            id === recording ? 'bg-accent/15' : 'hover:bg-text/4',
          )}
        >
          <span className="min-w-0 flex-1 truncate">{label}</span>
          {furtherKeys.length > 0 && (
            <span className="text-[11px] text-muted">auch {furtherKeys.map(shortcutLabel).join(', ')}</span>
          )}
          {id === recording ? (
            <span className="text-xs text-accent">Taste drücken... (Esc = Abbrechen)</span>
          ) : (
            <button
              type="button"
              aria-label={`${label}: ${shortcutLabel(shortcuts[id]) || 'keine Taste'}`}
              onClick={() => setRecording(id)}
              className="h-6 min-w-9 rounded border border-line bg-surface-2 px-2 text-[11px] hover:border-muted"
            >
              {shortcutLabel(shortcuts[id])}
            </button>
          )}
        </div>
      ))}
    </>
  )
}
