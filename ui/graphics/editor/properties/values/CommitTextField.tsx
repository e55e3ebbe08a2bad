import { useRef, useState } from 'react'
import { cx, inputClass, leaveBeforePress } from '@/ui/shell/kit'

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
  const [typed, setTyped] = useState<string | null>(null)
  const isCancelled = useRef(false)
  return (
    <input
      ref={leaveBeforePress}
      type="text"
      spellCheck={false}
      aria-label={label}
      title={title}
      disabled={disabled}
      value={typed ?? value}
      style={{ width }}
      onFocus={({ target }) => {
        isCancelled.current = false
        setTyped(value)
        target.select()
      }}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={() => {
        if (!isCancelled.current && typed !== null && typed !== value) onCommit(typed)
        setTyped(null)
      }}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        isCancelled.current = event.key === 'Escape'
        event.currentTarget.blur()
      }}
      className={cx(
        inputClass({ size: 'xs', fullWidth: false }),
        'h-6! rounded-md! px-1.5! text-xs!',
        className,
      )}
    />
  )
}
