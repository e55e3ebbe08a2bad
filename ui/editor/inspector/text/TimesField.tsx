import { formatTimesList, parseTimesList } from '@/common/text'
import { cx, inputClass, LabeledRow, useTypedText } from '@/ui/shell/kit'

interface TimesFieldProps {
  /** The field starts afresh whenever they change. */
  times: readonly number[] | undefined
  title: string
  onCommit: (times: number[]) => void
}

/** A row of seconds; what is typed counts when the field is left. */
export function TimesField({ times, title, onCommit }: TimesFieldProps) {
  const field = useTypedText(formatTimesList(times), (text) => onCommit(parseTimesList(text)))
  return (
    <LabeledRow label="Zeiten">
      <input
        {...field}
        aria-label="Zeiten"
        title={title}
        spellCheck={false}
        className={cx(inputClass({ size: 'xs', fullWidth: false }), 'w-48 font-mono text-[11px]')}
      />
    </LabeledRow>
  )
}
