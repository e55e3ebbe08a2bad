import { useEffect, useState } from 'react'
import { getCommandLabel } from '@/ui/editor/commands'
import { editorSettings, type ShortcutMap } from '@/ui/settings'
import { Button, cx } from '@/ui/shell/kit'
import { boxText, recordedShortcut } from './shortcutText'

/** Their screens are not there yet. */
const WITHOUT_SCREEN: ReadonlySet<string> = new Set(['timeline.findReplace', 'view.keyboardShortcuts'])

/** Keys of commands that this release does not have are kept, but not shown. */
const commandsWithKeys = (shortcuts: ShortcutMap) =>
  Object.entries(shortcuts).flatMap(([id, shortcut]) => {
    const label = getCommandLabel(id)
    return label && !WITHOUT_SCREEN.has(id) ? [{ id, label, shortcut }] : []
  })

export function ShortcutsSection() {
  const [shortcuts, setShortcuts] = useState(editorSettings.getAllShortcuts)
  const [recording, setRecording] = useState<string | null>(null)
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
      {commandsWithKeys(shortcuts).map(({ id, label, shortcut }) => (
        <div
          key={id}
          className={cx(
            'flex h-9 items-center justify-between gap-4 rounded-lg px-2 text-[13px]',
            id === recording ? 'bg-accent/15' : 'hover:bg-text/4',
          )}
        >
          <span>{label}</span>
          {id === recording ? (
            <span className="text-xs text-accent">Taste drücken... (Esc = Abbrechen)</span>
          ) : (
            <button
              type="button"
              aria-label={`${label}: ${boxText(shortcut) || 'keine Taste'}`}
              onClick={() => setRecording(id)}
              className="h-6 min-w-9 rounded border border-line bg-surface-2 px-2 text-[11px] hover:border-muted"
            >
              {boxText(shortcut)}
            </button>
          )}
        </div>
      ))}
    </>
  )
}
