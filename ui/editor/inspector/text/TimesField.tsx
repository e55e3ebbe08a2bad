import { useState } from 'react'
import { formatTimesList, parseTimesList } from '@/common/text'
import { LabeledRow, leaveBeforePress, TextInput } from '@/ui/shell/kit'

interface TimesFieldProps {
  /** The field starts afresh whenever they change. */
  times: readonly number[] | undefined
  title: string
  onCommit: (times: number[]) => void
}

/** A row of seconds; what is typed counts when the field is left. */
export function TimesField({ times, title, onCommit }: TimesFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <LabeledRow label="Zeiten">
      <TextInput
        ref={leaveBeforePress}
        aria-label="Zeiten"
        title={title}
        value={typed ?? formatTimesList(times)}
        spellCheck={false}
        onChange={setTyped}
        onBlur={() => {
          if (typed !== null) onCommit(parseTimesList(typed))
          setTyped(null)
        }}
        onKeyDown={(event) => {
          if (event.key === 'Enter') event.currentTarget.blur()
        }}
        size="xs"
        className="w-48 font-mono text-[11px]"
      />
    </LabeledRow>
  )
}
