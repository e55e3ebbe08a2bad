import { useCallback, useEffect, useRef, useState } from 'react'
import { counted } from '@/common/basics'
import { countWords } from '@/common/text'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { FIELD_LABEL_CLASS, inputClass } from '@/ui/shell/kit'

const STORE_AFTER_MS = 400

export function NotesSection() {
  const { apply } = useEditor()
  const stored = String(useEditorSelector((state) => state.projectNotes) ?? '')
  const [text, setText] = useState(stored)
  const pending = useRef<string | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const flush = useCallback(() => {
    clearTimeout(timer.current)
    const notes = pending.current
    pending.current = null
    if (notes !== null) apply([{ type: 'SET_PROJECT_NOTES', payload: notes }])
  }, [apply])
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
          pending.current = target.value
          clearTimeout(timer.current)
          timer.current = setTimeout(flush, STORE_AFTER_MS)
        }}
        className={`${inputClass()} h-40 w-full resize-none py-2`}
      />
      <span className="block text-right text-[11px] text-muted">{counted(words, 'Wort', 'Wörter')}</span>
    </label>
  )
}
