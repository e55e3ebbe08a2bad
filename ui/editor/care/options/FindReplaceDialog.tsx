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
  const [search, setSearch] = useState('')
  const [replace, setReplace] = useState('')
  const [caseSensitive, setCaseSensitive] = useState(false)
  const [useRegex, setUseRegex] = useState(false)
  const matches = findTexts(getState(), { search, caseSensitive, useRegex })
  const markers = matches.filter(({ isMarker }) => isMarker).length
  const free = matches.filter(({ isLocked }) => !isLocked).length
  const box = (label: string, checked: boolean, onChange: (checked: boolean) => void) => (
    <label className="flex items-center gap-2 text-xs">
      <input type="checkbox" checked={checked} onChange={(event) => onChange(event.target.checked)} />
      {label}
    </label>
  )
  const field = (label: string, value: string, placeholder: string, onChange: (text: string) => void) => (
    <label className="mb-2 block text-muted text-xs">
      {label}
      <input
        autoFocus={label === 'Suchen'}
        // Searching replaces nothing.
        type={label === 'Suchen' ? 'search' : 'text'}
        value={value}
        placeholder={placeholder}
        onChange={(event) => onChange(event.target.value)}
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
      onConfirm={() =>
        apply([{ type: 'BATCH_REPLACE_TEXT', payload: { search, replace, caseSensitive, useRegex } }])
      }
    >
      {field('Suchen', search, 'Suchbegriff…', setSearch)}
      {field('Ersetzen durch', replace, 'Ersetzen durch…', setReplace)}
      <div className="flex gap-4">
        {box('Groß-/Kleinschreibung', caseSensitive, setCaseSensitive)}
        {box('Regex', useRegex, setUseRegex)}
      </div>
      <p role="status" className="mt-3 text-muted text-xs">
        {isFaulty({ search, caseSensitive, useRegex })
          ? 'Der reguläre Ausdruck ist unvollständig oder falsch.'
          : `${counted(matches.length - markers, 'Clip', 'Clips')}${markers ? ` und ${markers} Marker` : ''}${free < matches.length ? `, davon ${matches.length - free} gesperrt` : ''}`}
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
