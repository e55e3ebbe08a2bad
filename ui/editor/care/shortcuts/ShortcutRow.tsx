import { useRef, useState } from 'react'
import { recordedShortcut, type ShortcutValue, sameShortcut, shortcutLabel } from '@/ui/settings'
import { consume, cx, IconButton, PlainButton, SmallButton } from '@/ui/shell/kit'

function ShortcutCaptureField({
  onConfirm,
  onCancel,
}: {
  onConfirm: (shortcut: ShortcutValue) => void
  onCancel: () => void
}) {
  const [shortcut, setShortcut] = useState<ShortcutValue>(null)
  const field = useRef<HTMLInputElement>(null)
  const confirm = () => {
    // Where these keys can't be had, the next press tries others.
    field.current?.focus()
    onConfirm(shortcut)
  }
  return (
    <>
      <input
        ref={field}
        autoFocus
        readOnly
        aria-label="Neue Taste"
        value={shortcutLabel(shortcut) || 'Taste drücken...'}
        onKeyDown={(event) => {
          consume(event)
          if (event.key === 'Escape') onCancel()
          else setShortcut((last) => recordedShortcut(event) ?? last)
        }}
        className="h-7 w-40 rounded border border-accent bg-surface-2 px-2 font-mono text-xs outline-none"
      />
      {shortcut && (
        <SmallButton variant="primary" onClick={confirm}>
          Bestätigen
        </SmallButton>
      )}
      <SmallButton variant="ghost" onClick={onCancel}>
        Abbrechen
      </SmallButton>
    </>
  )
}

interface ShortcutRowProps {
  id: string
  label: string
  shortcut: ShortcutValue
  defaultShortcut: ShortcutValue
  isRecording: boolean
  onRecord: (isRecording: boolean) => void
  onConfirm: (shortcut: ShortcutValue) => void
}

export function ShortcutRow(props: ShortcutRowProps) {
  const { id, label, shortcut, defaultShortcut, isRecording, onRecord, onConfirm } = props
  const isChanged = !sameShortcut(shortcut, defaultShortcut)
  const reset = () => onConfirm(defaultShortcut)
  return (
    <li className="flex min-h-11 items-center gap-2 border-line border-b py-1 text-[13px]">
      <span className="min-w-0 flex-1">
        <span className="block truncate">{label}</span>
        <span className="block truncate text-[11px] text-muted">{id}</span>
      </span>
      {isRecording ? (
        <ShortcutCaptureField onConfirm={onConfirm} onCancel={() => onRecord(false)} />
      ) : (
        <>
          <PlainButton
            aria-label={`${label}: ${shortcutLabel(shortcut) || 'keine Taste'}`}
            onClick={() => onRecord(true)}
            className={cx(
              'h-7 min-w-16 rounded border bg-surface-2 px-2 text-xs hover:border-muted',
              shortcut ? 'font-mono' : 'text-muted',
              isChanged ? 'border-accent text-accent' : 'border-line',
            )}
          >
            {shortcutLabel(shortcut) || 'keine'}
          </PlainButton>
          {isChanged && <IconButton icon="undo" size="xs" title="Zurücksetzen" onClick={reset} />}
        </>
      )}
    </li>
  )
}
