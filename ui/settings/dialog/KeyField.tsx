import { useState } from 'react'
import { Icon, SmallIconButton, TextInput } from '@/ui/shell/kit'
import type { ServiceKeyRow } from './serviceKeys'
import { useSavedText } from './useSavedText'

interface KeyFieldProps extends Omit<ServiceKeyRow, 'id' | 'service'> {
  isSet: boolean
  /** What stands in the field; without it the value leaves the page as soon as it is stored. */
  initial?: string
  /** Empty removes the value. */
  onSave: (value: string) => Promise<void>
}

/** A value that is typed once and stored when the field is left. */
export function KeyField(props: KeyFieldProps) {
  const { label, description, placeholder = 'API-Schlüssel eingeben...', url, isSet, initial, onSave } = props
  const [saved, setSaved] = useState(false)
  // An empty field must not remove the key that the host holds.
  const { field, failure, setText, save } = useSavedText(initial ?? '', async (value) => {
    // An abbreviated one, as lists of keys show it.
    if (/[^ -~]/.test(value)) throw new Error('Das ist kein ganzer Schlüssel. Kopiere ihn noch einmal.')
    await onSave(value)
    if (!value) return
    if (initial === undefined) setText((now) => (now === value ? '' : now))
    setSaved(true)
    setTimeout(setSaved, 2000, false)
  })
  return (
    <div className="flex min-h-14 items-center gap-4 border-b border-line py-2 last:border-0">
      <div className="flex min-w-0 flex-1 flex-col">
        <span className="flex items-center gap-2 text-[13px]">
          {label}
          {saved ? (
            <span className="flex items-center gap-1 text-[11px] text-success">
              <Icon name="check" size={14} /> Gespeichert
            </span>
          ) : (
            isSet && (
              <span className="rounded-full bg-success/15 px-1.5 text-[11px] leading-4 text-success">
                Konfiguriert
              </span>
            )
          )}
        </span>
        <span className="flex items-center gap-2 text-xs text-muted">
          {description}
          {url && (
            <a href={url} target="_blank" rel="noopener noreferrer" className="text-accent hover:underline">
              Key holen
            </a>
          )}
        </span>
        {failure && (
          <span role="alert" className="text-xs text-error">
            {failure}
          </span>
        )}
      </div>
      {isSet && (
        <SmallIconButton
          icon="delete"
          iconSize={16}
          title="Schlüssel entfernen"
          onClick={() => {
            setText('')
            void save('')
          }}
        />
      )}
      <TextInput
        {...field}
        type="password"
        aria-label={label}
        autoComplete="off"
        placeholder={placeholder}
        size="xs"
        className="w-64"
      />
    </div>
  )
}
