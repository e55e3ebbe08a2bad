import { useState } from 'react'
import { inputClass, leaveBeforePress } from '@/ui/shell/kit'

interface TimesFieldProps {
  /** Starts afresh whenever this text changes. */
  text: string
  title: string
  onCommit: (text: string) => void
}

/** A row of seconds; what is typed counts when the field is left. */
export function TimesField({ text, title, onCommit }: TimesFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <input
      ref={leaveBeforePress}
      aria-label="Zeiten"
      title={title}
      value={typed ?? text}
      spellCheck={false}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={() => {
        if (typed !== null) onCommit(typed)
        setTyped(null)
      }}
      onKeyDown={(event) => {
        if (event.key === 'Enter') event.currentTarget.blur()
      }}
      className={`${inputClass({ size: 'xs', fullWidth: false })} w-48 font-mono text-[11px]`}
    />
  )
}
