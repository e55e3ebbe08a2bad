/*
 * Shows a text as a one-line button and edits all its lines in a popover. The draft in `edited`
 * doubles as the open flag, with null meaning closed, and typing changes nothing but this draft.
 * The button, blur, Ctrl+Enter, Escape and "Fertig" all end in `close`, which hands the draft to
 * `set` or drops it.
 */
import { useRef, useState } from 'react'
import { counted } from '@/common/basics'
import { inputClass, PlainButton, PopoverSurface, SmallButton, usePopoverPosition } from '@/ui/shell/kit'
import { editKey } from './editKey'
import type { EditorProps } from './types'
import { useShownValue } from './useShownValue'
import { ValueLabel } from './ValueLabel'

/** The first line, and how many more there are. */
export function sourceTextSummary(text: string): string {
  // Splitting an empty text still gives one empty line, so it is summed up as '' and not as a
  // count.
  const [first = '', ...more] = text.split('\n')
  return more.length === 0 ? first : `${first} (+${counted(more.length, 'Zeile', 'Zeilen')})`
}

export function SourceTextEditor({ property, name, set, locked }: EditorProps) {
  const text = String(useShownValue(property, true))
  const [edited, setEdited] = useState<string | null>(null)
  const opened = useRef(text)
  const close = (keep: boolean, goesOn = false) => {
    if (edited === null) return
    // An unchanged draft is not set, so merely opening and closing the popover makes no edit.
    if (keep && edited !== opened.current) set(edited, editKey('text'))
    // `edited` stays as it was rendered, but the ref changes at once. A blur that follows from the
    // same render therefore finds nothing new: it neither sets a saved text twice nor saves one
    // that Escape has just dropped.
    opened.current = edited
    if (!goesOn) setEdited(null)
  }
  const popover = usePopoverPosition(edited !== null, () => close(true), {
    estimatedHeight: 160,
    onEscape: () => close(false),
  })
  return (
    <>
      <ValueLabel name={name} />
      <PlainButton
        ref={popover.triggerRef}
        title={text}
        aria-label={name}
        aria-haspopup="dialog"
        aria-expanded={edited !== null}
        disabled={locked}
        onClick={() => {
          if (edited !== null) return close(true)
          opened.current = text
          setEdited(text)
        }}
        className="h-6 w-35 shrink-0 truncate rounded-md bg-text/5 px-1.5 text-left text-xs not-disabled:hover:bg-text/10 disabled:opacity-40"
      >
        {sourceTextSummary(text) || ' '}
      </PlainButton>
      <PopoverSurface
        popover={popover}
        role="dialog"
        label="Quelltext bearbeiten"
        width={280}
        className="flex flex-col gap-2 p-2"
      >
        <h3 className="font-medium text-xs">Quelltext bearbeiten</h3>
        <textarea
          autoFocus
          rows={5}
          aria-label="Quelltext"
          value={edited ?? ''}
          onFocus={(event) => event.target.select()}
          onChange={(event) => setEdited(event.target.value)}
          // Whoever saves goes on writing.
          onBlur={({ target }) => close(true, document.activeElement === target)}
          onKeyDown={(event) => {
            // Keeps typed keys from bubbling to handlers further out. Enter alone still breaks the
            // line.
            event.stopPropagation()
            if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
            event.preventDefault()
            close(true)
          }}
          className={`${inputClass({ size: 'xs' })} h-auto! resize-y py-1.5`}
        />
        <div className="flex items-center justify-between text-[11px] text-muted">
          Strg+Enter übernimmt, Esc verwirft
          <SmallButton onClick={() => close(true)}>Fertig</SmallButton>
        </div>
      </PopoverSurface>
    </>
  )
}
