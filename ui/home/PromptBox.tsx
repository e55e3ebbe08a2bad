/*
 * A text field that hands a written request to its owner and waits to hear whether something came
 * of it. The button and the Enter key lead to the same submit, which empties the field at once and
 * puts the request back if it was not taken.
 */
import { type FormEvent, useState } from 'react'
import { Icon, Spinner } from '@/ui/shell/kit'
import { useWritten } from '@/ui/shell/store'

interface PromptBoxProps {
  title: string
  placeholder?: string
  label?: string
  submitTitle?: string
  /** False when nothing came of it. */
  onSubmit: (text: string) => Promise<boolean>
}

/** A request from which a project begins. */
export function PromptBox(props: PromptBoxProps) {
  const {
    title,
    placeholder = 'Beschreibe dein Video — z. B. 30-Sekunden-Reel über Kaffeezubereitung, vertikal, schnelle Schnitte',
    label = 'Video beschreiben',
    submitTitle = 'Video erstellen (Enter)',
    onSubmit,
  } = props
  // The text is kept under the label, so boxes with different labels do not share a draft. A
  // changed label also loses touch with the text kept under the old one.
  const [text, setText] = useWritten(label, '')
  const [isBusy, setBusy] = useState(false)
  // The form passes its event, whose default would reload the page; the Enter key calls this
  // without one.
  const submit = async (event?: FormEvent) => {
    event?.preventDefault()
    const request = text.trim()
    // The disabled button does not stop the Enter key, so blank text and a second request during
    // the first are turned away here too.
    if (!request || isBusy) return
    setText('')
    setBusy(true)
    // Starts as false so that a rejected promise also counts as not taken and brings the text
    // back. Text typed during the wait wins over the old request.
    let isTaken = false
    try {
      isTaken = await onSubmit(request)
    } finally {
      setBusy(false)
      // Nobody writes a long request twice.
      if (!isTaken) setText((now) => now || request)
    }
  }
  return (
    <form className="mx-auto flex w-full max-w-180 flex-col gap-3 pt-2" onSubmit={submit}>
      <h2 className="text-center text-xl font-bold">{title}</h2>
      <div className="flex items-end gap-2 rounded-2xl border border-line bg-surface-2 p-2 focus-within:border-accent">
        <textarea
          rows={1}
          aria-label={label}
          placeholder={placeholder}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            // Shift+Enter makes a new line, and during composition Enter only confirms the
            // characters of an input method.
            if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
            event.preventDefault()
            void submit()
          }}
          className="field-sizing-content max-h-40 min-h-10 min-w-0 flex-1 resize-none overflow-y-auto bg-transparent px-2 py-2.5 text-[13px] leading-5 outline-none placeholder:text-muted"
        />
        <button
          type="submit"
          aria-label="Erstellen"
          title={submitTitle}
          disabled={!text.trim() || isBusy}
          className="grid size-10 shrink-0 place-items-center rounded-full bg-accent text-on-accent transition-opacity disabled:cursor-not-allowed disabled:opacity-40"
        >
          {isBusy ? <Spinner inline size={18} tone="current" /> : <Icon name="arrow_upward" size={20} />}
        </button>
      </div>
    </form>
  )
}
