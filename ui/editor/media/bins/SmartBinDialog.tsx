/*
 * Edits the name, colour and criteria of a smart bin, or makes a new one. The bin in the editor
 * view fills local state when the dialog mounts; the fields change only that copy, so closing
 * without confirming dispatches nothing. save turns the copy into one action and then closes the
 * dialog.
 */
import { useState } from 'react'
import type { DialogProps } from '@/ui/editor/features'
import { useDispatch, useEditorView } from '@/ui/editor/state'
import {
  ChoiceField,
  choicesOf,
  FIELD_LABEL_CLASS,
  inputClass,
  Modal,
  NumberInput,
  PlainButton,
  TextInput,
} from '@/ui/shell/kit'
import { SMART_BIN_COLORS, type SmartBinCriteria, type SmartBinRecord } from './smartBins'

const SMART_BIN_MEDIA_TYPES = choicesOf({ all: 'Alle Typen', video: 'Video', audio: 'Audio', image: 'Bild' })
/**
 * Matched to SMART_BIN_COLORS by position, so both lists must keep the same order.
 */
const COLOR_NAMES = ['Blau', 'Grün', 'Gelb', 'Rot']

/**
 * Number('') is 0, so empty text is caught first and becomes null, the value of an unset limit.
 * '0' stays 0, '1.5' becomes 1.5 and 'abc' becomes null.
 */
const numberOrNull = (text: string) => (text === '' || Number.isNaN(Number(text)) ? null : Number(text))

export function SmartBinDialog({ onClose }: DialogProps) {
  const dispatch = useDispatch()
  const existingBin = useEditorView((view) => view.editingSmartBin) as SmartBinRecord | null
  const [name, setName] = useState(existingBin?.name ?? 'Smart Bin')
  const [color, setColor] = useState(existingBin?.color ?? SMART_BIN_COLORS[0]!)
  // The saved criteria are spread last and win over the defaults; for a new bin the spread adds
  // nothing.
  const [criteria, setCriteria] = useState<SmartBinCriteria>({
    type: 'all',
    durationMin: null,
    durationMax: null,
    namePattern: '',
    ...existingBin?.criteria,
  })
  // Merges into the latest state, so a change to one field keeps the others.
  const change = (partial: SmartBinCriteria) => setCriteria((current) => ({ ...current, ...partial }))
  const save = () => {
    // An existing bin keeps its id, so the update can name the same record; a new one gets an id
    // from the current time in milliseconds.
    const payload = { id: existingBin?.id ?? `smart_${Date.now()}`, name, color, criteria, isSmart: true }
    dispatch({ type: existingBin ? 'UPDATE_SMART_BIN' : 'CREATE_SMART_BIN', payload })
    onClose()
  }
  // null is shown as an empty field, while ?? lets a limit of 0 stay visible.
  const limit = (key: 'durationMin' | 'durationMax', placeholder: string) => (
    <NumberInput
      min={0}
      aria-label={`Dauer ${placeholder}`}
      placeholder={placeholder}
      value={criteria[key] ?? ''}
      onChange={(event) => change({ [key]: numberOrNull(event.target.value) })}
      className={inputClass({ size: 'sm' })}
    />
  )

  return (
    <Modal
      title={existingBin ? 'Smart Bin bearbeiten' : 'Neue Smart Bin'}
      icon="filter_alt"
      width={380}
      onClose={onClose}
      confirmLabel={existingBin ? 'Aktualisieren' : 'Erstellen'}
      confirmDisabled={!name.trim()}
      onConfirm={save}
    >
      <TextInput label="Name" autoFocus value={name} onChange={setName} />
      <div>
        <span className={FIELD_LABEL_CLASS}>Farbe</span>
        <div className="flex gap-3 py-1">
          {SMART_BIN_COLORS.map((swatch, index) => (
            <PlainButton
              key={swatch}
              label={COLOR_NAMES[index]}
              aria-pressed={swatch === color}
              onClick={() => setColor(swatch)}
              style={{ background: swatch }}
              className="size-6 rounded-full ring-text ring-offset-surface-1 transition-transform aria-pressed:scale-115 aria-pressed:ring-2 aria-pressed:ring-offset-2"
            />
          ))}
        </div>
      </div>
      <ChoiceField
        label="Medientyp"
        value={criteria.type}
        options={SMART_BIN_MEDIA_TYPES}
        onChange={(type) => change({ type })}
      />
      <div>
        <span className={FIELD_LABEL_CLASS}>Dauer (Sekunden)</span>
        <div className="flex items-center gap-2">
          {limit('durationMin', 'Min')}
          <span className="text-muted">—</span>
          {limit('durationMax', 'Max')}
        </div>
      </div>
      <TextInput
        label="Name enthält"
        value={criteria.namePattern}
        placeholder="Nach Dateiname filtern…"
        onChange={(namePattern) => change({ namePattern })}
      />
    </Modal>
  )
}
