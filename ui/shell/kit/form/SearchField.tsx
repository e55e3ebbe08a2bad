/*
 * A search box whose text belongs to the caller: each keystroke and the clear button report
 * through onChange, and the box shows whatever value comes back. The clear button is there only
 * while there is text. With the wrapper the field sits in a padded box, without it the field
 * stands alone.
 */
import { useRef } from 'react'
import { PlainButton } from '../buttons'
import { cx } from '../classes'
import { Icon } from '../icons/Icon'

interface SearchFieldProps {
  value: string
  onChange: (text: string) => void
  onKeyDown?: React.KeyboardEventHandler
  placeholder?: string
  /** The accessible name; the placeholder without one. */
  label?: string
  className?: string
  /** Stands in a padded box of its own. */
  wrapper?: boolean
  autoFocus?: boolean
}

export function SearchField({
  value,
  onChange,
  onKeyDown,
  placeholder = 'Suchen...',
  label = placeholder,
  className,
  wrapper = true,
  autoFocus = false,
}: SearchFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  const field = (
    <div className={cx('relative flex items-center', !wrapper && className)}>
      <Icon name="search" size={16} className="pointer-events-none absolute left-2.5 text-muted" />
      <input
        ref={input}
        type="search"
        autoFocus={autoFocus}
        value={value}
        placeholder={placeholder}
        aria-label={label}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={onKeyDown}
        className="h-8 w-full rounded-full border border-transparent bg-text/6 pr-3 pl-8 text-ellipsis not-placeholder-shown:pr-8 text-[13px] outline-none transition-colors placeholder:text-muted hover:bg-text/8 focus:border-accent"
      />
      {value && (
        <PlainButton
          label="Suche löschen"
          className="absolute right-1.5 grid size-5 place-items-center rounded-full text-muted hover:bg-text/10 hover:text-text"
          onClick={() => {
            // The button vanishes once the value is empty, and the focus with it; handing the
            // focus to the input lets one type on.
            onChange('')
            input.current?.focus()
          }}
        >
          ×
        </PlainButton>
      )}
    </div>
  )
  // className goes to the outermost element, whichever that is, and so is applied just once.
  return wrapper ? <div className={cx('shrink-0 px-3 py-2', className)}>{field}</div> : field
}
