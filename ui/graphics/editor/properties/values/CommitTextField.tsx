/*
 * A small text field that commits as a whole: `useTypedText` holds the text while it is being
 * typed and calls `onCommit` with it, so callers don't see each keystroke.
 */
import { cx, inputClass, useTypedText } from '@/ui/shell/kit'

interface CommitTextFieldProps {
  value: string
  onCommit: (text: string) => void
  disabled?: boolean
  /** Pixels. */
  width?: number
  label?: string
  title?: string
  className?: string
}

/** Hands over what was typed when it is left; Escape forgets it. */
export function CommitTextField(props: CommitTextFieldProps) {
  const { value, onCommit, disabled = false, width, label, title, className } = props
  const field = useTypedText(value, onCommit)
  return (
    <input
      {...field}
      type="text"
      spellCheck={false}
      aria-label={label}
      title={title}
      disabled={disabled}
      style={{ width }}
      onFocus={({ target }) => {
        // This handler replaces the one spread in from `field`, so it has to call that one itself;
        // otherwise the hook would miss the focus.
        field.onFocus()
        target.select()
      }}
      className={cx(
        inputClass({ size: 'xs', fullWidth: false }),
        'h-6! rounded-md! px-1.5! text-xs!',
        className,
      )}
    />
  )
}
