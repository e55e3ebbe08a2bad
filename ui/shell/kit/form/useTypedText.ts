import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useRef, useState } from 'react'
import { leaveBeforePress } from './leaveBeforePress'

type Field = HTMLInputElement | HTMLTextAreaElement

/** For a field that hands over what was typed when it is left; Escape forgets it. */
export function useTypedText(
  value: string,
  onCommit: (text: string) => void,
  isDone = ({ key }: KeyboardEvent) => key === 'Enter',
) {
  const [typed, setTyped] = useState<string | null>(null)
  /** What nobody means by leaving the field, although the value may have moved on since. */
  const seen = useRef(value)
  return {
    ref: leaveBeforePress,
    value: typed ?? value,
    onFocus() {
      seen.current = value
      setTyped(value)
    },
    onChange: (event: ChangeEvent<Field>) => setTyped(event.target.value),
    onBlur({ target }: FocusEvent) {
      if (typed !== null && typed !== value && typed !== seen.current) onCommit(typed)
      seen.current = typed ?? value
      // Whoever saves goes on writing.
      if (document.activeElement !== target) setTyped(null)
    },
    onKeyDown(event: KeyboardEvent<Field>) {
      // Dialogs lead that one round.
      if (event.key !== 'Tab') event.stopPropagation()
      if (!isDone(event) && event.key !== 'Escape') return
      if (event.key === 'Escape') seen.current = event.currentTarget.value
      event.currentTarget.blur()
    },
  }
}
