import { useCallback, useEffect, useRef, useState } from 'react'
import { counted } from '@/common/basics'
import { countWords, textWithBoth } from '@/common/text'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { FIELD_LABEL_CLASS, inputClass } from '@/ui/shell/kit'

const STORE_AFTER_MS = 400

export function NotesSection() {
  const { apply, getState } = useEditor()
  const stored = String(useEditorSelector((state) => state.projectNotes) ?? '')
  const [text, setText] = useState(stored)
  const pending = useRef<{ before: string; notes: string } | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const flush = useCallback(() => {
    clearTimeout(timer.current)
    const written = pending.current
    pending.current = null
    if (!written) return
    const payload = textWithBoth(written.before, written.notes, getState().projectNotes ?? '')
    apply([{ type: 'SET_PROJECT_NOTES', payload }])
  }, [apply, getState])
  useEffect(() => flush, [flush])
  useEffect(() => {
    if (pending.current === null) setText(stored)
  }, [stored])
  const words = countWords(text)
  return (
    <label className="block">
      <span className={FIELD_LABEL_CLASS}>Projektnotizen</span>
      <textarea
        spellCheck
        value={text}
        placeholder="Notizen zum Projekt – Ideen, To-dos, Feedback…"
        onBlur={flush}
        onChange={({ target }) => {
          setText(target.value)
          pending.current = { before: pending.current?.before ?? stored, notes: target.value }
          clearTimeout(timer.current)
          timer.current = setTimeout(flush, STORE_AFTER_MS)
        }}
        className={`${inputClass()} h-40 w-full resize-none py-2`}
      />
      <span className="block text-right text-[11px] text-muted">{counted(words, 'Wort', 'Wörter')}</span>
    </label>
  )
}
