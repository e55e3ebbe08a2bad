import { useEffect, useRef, useState } from 'react'
import { pasted } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { globalToast } from '@/ui/shell/toast'

/** For a field whose text counts once it is left. `onSave` raises what is wrong with it. */
export function useSavedText(known: string, onSave: (text: string) => Promise<void>) {
  const [text, setText] = useState(known)
  const [failure, setFailure] = useState('')
  const ref = useRef<HTMLInputElement>(null)
  // A correction that is typed while the first value is being saved stays.
  const isTyped = useRef(false)
  useEffect(() => setText((now) => (isTyped.current ? now : known)), [known])
  const save = async (next: string) => {
    const problem = await onSave(next).then(() => '', inWords)
    setFailure(problem)
    // Whoever went on to something else would not learn of it.
    if (problem && !ref.current) globalToast.error(problem)
  }
  const leave = () => {
    const next = pasted(text)
    isTyped.current = false
    setText(next)
    if (next === known) setFailure('')
    else void save(next)
  }
  return {
    failure,
    setText,
    save,
    field: {
      ref,
      value: text,
      onChange(next: string) {
        isTyped.current = true
        setText(next)
      },
      spellCheck: false,
      // Who looks something up in another window goes on typing.
      onBlur: () => document.activeElement !== ref.current && leave(),
      onKeyDown(event: React.KeyboardEvent<HTMLElement>) {
        if (event.key === 'Enter') event.currentTarget.blur()
        // Half a correction must not replace what works; a first value counts when the settings close.
        if (event.key !== 'Escape' || !known || text === known) return
        event.stopPropagation()
        setText(known)
      },
    },
  }
}
