import { useEffect, useState } from 'react'
import { inWords } from '@/common/reasons'
import { TextInput } from '@/ui/shell/kit'
import { SettingRow } from './rows'

interface ValueFieldProps {
  label: string
  description?: string
  placeholder?: string
  value: string
  /** Raises what is wrong with it. */
  onSave: (value: string) => Promise<void>
}

/** A text that counts once its field is left. */
export function ValueField({ label, description, placeholder, value, onSave }: ValueFieldProps) {
  const [text, setText] = useState(value)
  const [failure, setFailure] = useState('')
  useEffect(() => setText(value), [value])
  const save = async () =>
    setFailure(text.trim() === value ? '' : await onSave(text.trim()).then(() => '', inWords))
  return (
    <>
      <SettingRow label={label} description={description}>
        <TextInput
          aria-label={label}
          spellCheck={false}
          placeholder={placeholder}
          value={text}
          onChange={setText}
          onBlur={() => void save()}
          onKeyDown={(event) => {
            if (event.key === 'Enter') event.currentTarget.blur()
          }}
          size="xs"
          className="w-72"
        />
      </SettingRow>
      {failure && (
        <p role="alert" className="py-1 text-xs text-error">
          {failure}
        </p>
      )}
    </>
  )
}
