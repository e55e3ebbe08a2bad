import { type ChangeEvent, type KeyboardEvent, useRef, useState } from 'react'
import { leaveBeforePress } from './leaveBeforePress'

type Field = HTMLInputElement | HTMLTextAreaElement

/** For a field that hands over what was typed when it is left; Escape forgets it. */
export function useTypedText(
  value: string,
  onCommit: (text: string) => void,
  isDone = ({ key }: KeyboardEvent) => key === 'Enter',
) {
  const [typed, setTyped] = useState<string | null>(null)
  const isCancelled = useRef(false)
  return {
    ref: leaveBeforePress,
    value: typed ?? value,
    onFocus() {
      isCancelled.current = false
      setTyped(value)
    },
    onChange: (event: ChangeEvent<Field>) => setTyped(event.target.value),
    onBlur() {
      if (!isCancelled.current && typed !== null && typed !== value) onCommit(typed)
      setTyped(null)
    },
    onKeyDown(event: KeyboardEvent<Field>) {
      // Dialogs lead that one round.
      if (event.key !== 'Tab') event.stopPropagation()
      if (!isDone(event) && event.key !== 'Escape') return
      isCancelled.current = event.key === 'Escape'
      event.currentTarget.blur()
    },
  }
}
