import { useState } from 'react'
import { inWords } from '@/common/reasons'
import { Icon, inputClass, SmallIconButton } from '@/ui/shell/kit'
import type { ServiceKeyRow } from './serviceKeys'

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
  const [text, setText] = useState(initial ?? '')
  const [saved, setSaved] = useState(false)
  const [failure, setFailure] = useState('')
  const store = async (value: string) => {
    const problem = await onSave(value).then(() => '', inWords)
    setFailure(problem)
    if (problem || !value) return
    if (initial === undefined) setText('')
    setSaved(true)
    setTimeout(setSaved, 2000, false)
  }
  const save = async () => {
    // An empty field must not remove the key that the host holds.
    if (text.trim() === (initial ?? '')) setFailure('')
    else await store(text.trim())
  }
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
            void store('')
          }}
        />
      )}
      <input
        type="password"
        aria-label={label}
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onBlur={() => void save()}
        onKeyDown={(event) => {
          if (event.key === 'Enter') event.currentTarget.blur()
        }}
        className={`${inputClass({ size: 'xs', fullWidth: false })} w-64`}
      />
    </div>
  )
}
