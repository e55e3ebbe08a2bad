/*
 * Lists the commands with their keys and lets the user record new ones. A click on a key starts
 * the recording, the next usable key press ends it, and giveKeys either assigns the keys or
 * returns the command that already has them. In that case a prompt under the row asks who shall
 * keep them. The store holds the shortcuts; this component keeps a copy that follows its change
 * events.
 */
import { useEffect, useState } from 'react'
import {
  commandLabel,
  editorSettings,
  type KeyedCommand,
  keyedCommands,
  onShortcutsChanged,
  recordedShortcut,
  sameShortcut,
  shortcutLabel,
} from '@/ui/settings'
import { cx, focusAgain, listen, PlainButton, SmallButton } from '@/ui/shell/kit'
import { giveKeys, type KeyConflict } from './giveKeys'
import { ResetShortcuts } from './ResetShortcuts'

/** Second keys that nothing else has taken. */
const furtherKeysOf = ({ id, furtherKeys = [] }: KeyedCommand) =>
  furtherKeys.filter(
    (key) => !sameShortcut(key, editorSettings.getShortcut(id)) && !editorSettings.findConflict(key, id),
  )

function TakenKeys({ taken, onClose }: { taken: KeyConflict; onClose: () => void }) {
  const { id, shortcut, other } = taken
  // Taken during the first render, before autoFocus moves the focus into the prompt. The cleanup
  // below gives the focus back when the prompt goes, whichever button closed it.
  const [before] = useState(() => document.activeElement)
  useEffect(() => () => focusAgain(before), [before])
  const takeOver = () => {
    // The other command lets go first, so the two never hold the same keys at once.
    editorSettings.setShortcut(other, null)
    editorSettings.setShortcut(id, shortcut)
    onClose()
  }
  return (
    <div role="alert" className="flex flex-wrap items-center justify-end gap-2 px-2 pb-2 text-xs">
      <span className="min-w-0 flex-1 text-warning">
        {shortcutLabel(shortcut)} gehört schon zu „{commandLabel(other)}“.
      </span>
      <SmallButton variant="ghost" onClick={onClose}>
        Dort lassen
      </SmallButton>
      <SmallButton variant="primary" autoFocus onClick={takeOver}>
        Hierher nehmen
      </SmallButton>
    </div>
  )
}

export function ShortcutsSection() {
  const [shortcuts, setShortcuts] = useState(editorSettings.getAllShortcuts)
  const [recording, setRecording] = useState<string | null>(null)
  const [taken, setTaken] = useState<KeyConflict | null>(null)
  // Changes made elsewhere, by the prompt or by the reset button, reach the list through this
  // event alone. The effect returns what onShortcutsChanged gives back, so React calls it on
  // unmount.
  useEffect(() => onShortcutsChanged(() => setShortcuts(editorSettings.getAllShortcuts())), [])
  // Starting or stopping a recording drops an open conflict, so a prompt does not linger under
  // another row. Null just stops.
  const record = (id: string | null) => {
    setTaken(null)
    setRecording(id)
  }

  // Listens only while a command waits for its keys; a new id or null removes the old listener
  // through the cleanup.
  useEffect(() => {
    if (!recording) return
    const onKey = (event: KeyboardEvent) => {
      event.preventDefault()
      // Keeps the pressed key from handlers that would run after this one, so a key being recorded
      // does not also trigger its present command.
      event.stopImmediatePropagation()
      if (event.key === 'Escape') return setRecording(null)
      const shortcut = recordedShortcut(event)
      // A modifier alone gives null and the recording goes on: pressing Shift is passed over, and
      // K pressed while it is held completes the shortcut.
      if (!shortcut) return
      // The recording ends with or without a conflict; no conflict is stored as null, which also
      // clears an earlier one.
      setTaken(giveKeys(recording, shortcut) ?? null)
      setRecording(null)
    }
    return listen(window, { keydown: onKey }, true)
  }, [recording])

  return (
    <>
      <div className="mb-2 flex items-center justify-between">
        <p className="text-xs text-muted">Klicke auf eine Taste, um sie zu ändern.</p>
        <ResetShortcuts onReset={() => record(null)} />
      </div>
      {keyedCommands().map((command) => {
        const { id, label } = command
        // Empty for a command without keys, which is why the button falls back to „keine“ and its
        // label to „keine Taste“.
        const key = shortcutLabel(shortcuts[id])
        const furtherKeys = furtherKeysOf(command)
        return (
          <div
            key={id}
            className={cx(
              'rounded-lg text-[13px]',
              id === recording || id === taken?.id ? 'bg-accent/15' : 'hover:bg-text/4',
            )}
          >
            <div className="flex h-9 items-center justify-between gap-4 px-2">
              <span className="min-w-0 flex-1 truncate">{label}</span>
              {furtherKeys.length > 0 && (
                <span className="text-[11px] text-muted">
                  auch {furtherKeys.map(shortcutLabel).join(', ')}
                </span>
              )}
              <PlainButton
                aria-label={id === recording ? undefined : `${label}: ${key || 'keine Taste'}`}
                onClick={() => record(id)}
                className={cx(
                  'h-6 min-w-9 rounded border border-line bg-surface-2 px-2 text-[11px] hover:border-muted',
                  id === recording ? 'text-accent' : !key && 'text-muted',
                )}
              >
                {id === recording ? 'Taste drücken... (Esc = Abbrechen)' : key || 'keine'}
              </PlainButton>
            </div>
            {id === taken?.id && <TakenKeys taken={taken} onClose={() => setTaken(null)} />}
          </div>
        )
      })}
    </>
  )
}
