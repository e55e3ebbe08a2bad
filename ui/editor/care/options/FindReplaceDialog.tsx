/*
 * Searches the texts of clips and markers and replaces those matches that are not locked in one
 * edit. The search runs anew in each render, so the list, the counts and the button follow the
 * typing as well as changes to the project. The same question goes to findTexts and to the
 * replacing action, and the dialog stays open afterwards for the next one.
 */
import { useState } from 'react'
import { counted } from '@/common/basics'
import { shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { inputClass, Modal } from '@/ui/shell/kit'
import { findTexts, isFaulty } from './rules'

export function FindReplaceDialog({ onClose }: DialogProps) {
  const { apply, getState } = useEditor()
  // The clips and markers in all compositions.
  useEditorSelector(({ tracks, markers, compositions }) => [tracks, markers, compositions], shallowEqual)
  const [asked, setAsked] = useState({ search: '', replace: '', caseSensitive: false, useRegex: false })
  const [done, setDone] = useState('')
  // A new question wipes the message about the last replacement, which would otherwise hide the
  // new counts in the status line.
  const ask = (part: Partial<typeof asked>) => {
    setAsked({ ...asked, ...part })
    setDone('')
  }
  // Reading getState() does not make the dialog render again. The selector above does, though its
  // result goes unused: without it the list would keep matches that are long gone from the
  // project.
  const matches = findTexts(getState(), asked)
  const markers = matches.filter(({ isMarker }) => isMarker).length
  const free = matches.filter(({ isLocked }) => !isLocked).length
  // Takes all matching markers off the count it is given, which is right for the free matches only
  // as long as no marker is locked. With 10 matches, 2 of them markers and 3 locked clips, free is
  // 7 and reads as 5 clips and 2 markers.
  const inWords = (count: number) =>
    `${counted(count - markers, 'Clip', 'Clips')}${markers ? ` und ${markers} Marker` : ''}`
  const box = (label: string, name: 'caseSensitive' | 'useRegex') => (
    <label className="flex items-center gap-2 text-xs">
      <input
        type="checkbox"
        checked={asked[name]}
        onChange={(event) => ask({ [name]: event.target.checked })}
      />
      {label}
    </label>
  )
  // Like box, this is called and not rendered as a component, so the input stays the same element
  // and keeps its focus from one letter to the next.
  const field = (label: string, name: 'search' | 'replace', placeholder: string) => (
    <label className="mb-2 block text-muted text-xs">
      {label}
      <input
        autoFocus={name === 'search'}
        // Searching replaces nothing.
        type={name === 'search' ? 'search' : 'text'}
        value={asked[name]}
        placeholder={placeholder}
        onChange={(event) => ask({ [name]: event.target.value })}
        className={`${inputClass()} mt-1`}
      />
    </label>
  )
  return (
    <Modal
      title="Suchen & Ersetzen"
      size="lg"
      onClose={onClose}
      cancelLabel="Schließen"
      confirmLabel={`Alle ersetzen (${free})`}
      confirmDisabled={free === 0}
      onConfirm={() => {
        apply([{ type: 'BATCH_REPLACE_TEXT', payload: asked }])
        // The count is that of the render in which the button was pressed, so it tells what was
        // replaced, although the list then shows only what still matches.
        setDone(`Ersetzt in: ${inWords(free)}`)
      }}
    >
      {field('Suchen', 'search', 'Suchbegriff…')}
      {field('Ersetzen durch', 'replace', 'Ersetzen durch…')}
      <div className="flex gap-4">
        {box('Groß-/Kleinschreibung', 'caseSensitive')}
        {box('Regex', 'useRegex')}
      </div>
      <p role="status" className="mt-3 text-muted text-xs">
        {isFaulty(asked)
          ? 'Der reguläre Ausdruck ist unvollständig oder falsch.'
          : done ||
            `${inWords(matches.length)}${free < matches.length ? `, davon ${matches.length - free} gesperrt` : ''}`}
      </p>
      {/* What is found moves no field from under the pointer. */}
      <ul className="h-56 overflow-y-auto text-xs">
        {matches.map(({ clipId, title, fields }) => (
          <li
            key={clipId}
            className="border-line border-b py-1.5 [contain-intrinsic-size:auto_45px] [content-visibility:auto]"
          >
            <div className="truncate">{title}</div>
            {fields.map(({ name, value }, index) => (
              <div key={index} className="truncate text-muted">
                [{name}] {value}
              </div>
            ))}
          </li>
        ))}
      </ul>
    </Modal>
  )
}
