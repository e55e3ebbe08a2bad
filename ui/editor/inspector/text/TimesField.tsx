import { useState } from 'react'
import { leaveBeforePress, TextInput } from '@/ui/shell/kit'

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
    <TextInput
      ref={leaveBeforePress}
      aria-label="Zeiten"
      title={title}
      value={typed ?? text}
      spellCheck={false}
      onChange={setTyped}
      onBlur={() => {
        if (typed !== null) onCommit(typed)
        setTyped(null)
      }}
      onKeyDown={(event) => {
        if (event.key === 'Enter') event.currentTarget.blur()
      }}
      size="xs"
      className="w-48 font-mono text-[11px]"
    />
  )
}
