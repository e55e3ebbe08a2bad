/*
 * Lets the user choose how a video file is to be read, and hands the choice to interpretFootage.
 * The draft lives in two states: the choice fields share one object, while the frame rate stays
 * text as typed. Nothing reaches the project until the confirm button merges both. The dialog then
 * closes at once and doesn't wait for the work.
 */
import { useState } from 'react'
import type { MediaItem } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { ChoiceField, FIELD_LABEL_CLASS, inputClass, Modal, NumberInput } from '@/ui/shell/kit'
import { interpretFootage, ownInterpretation } from './interpretFootage'

const ALPHA_MODES = [
  { value: 'straight', label: 'Straight (Unmatted)' },
  { value: 'premultiplied', label: 'Premultiplied (Matted)' },
  { value: 'ignore', label: 'Ignore Alpha' },
]

const FIELD_ORDERS = [
  { value: 'progressive', label: 'Progressive' },
  { value: 'upper-first', label: 'Upper Field First' },
  { value: 'lower-first', label: 'Lower Field First' },
]

const COLOR_SPACES = [
  { value: '', label: 'Auto-detect' },
  { value: 'srgb', label: 'sRGB' },
  { value: 'rec709', label: 'Rec.709' },
  { value: 'rec2020', label: 'Rec.2020' },
  { value: 'dci-p3', label: 'DCI-P3' },
  { value: 'acescg', label: 'ACEScg' },
  { value: 'linear', label: 'Linear sRGB' },
]

export function InterpretFootageDialog({ item, onClose }: { item: MediaItem; onClose: () => void }) {
  const editor = useEditor()
  // The rate is split off because it has its own field. With none stored, the medium's frameRate
  // fills it in.
  const { conformFrameRate = item.frameRate ?? '', ...known } = item.interpretation ?? {}
  // Later spreads win: what the file says of itself replaces the blank start, and a stored
  // interpretation replaces both.
  const [how, setHow] = useState({ inputColorSpace: '', ...ownInterpretation(item), ...known })
  const [rate, setRate] = useState(String(conformFrameRate))

  const apply = () => {
    const { inputColorSpace, ...next } = how
    // Spreading false adds no key, so a rate of "0" or unreadable text sends no conformFrameRate,
    // while "25" sends the number 25. Then interpretFootage falls back to the file's own rate.
    void interpretFootage(editor, item, {
      ...next,
      ...(Number(rate) > 0 && { conformFrameRate: Number(rate) }),
      ...(inputColorSpace && { inputColorSpace }),
    })
    onClose()
  }
  // The name is both the key that is read and the key that is written, so one choice leaves the
  // others as they are.
  const choice = (name: keyof typeof how, label: string, options: typeof ALPHA_MODES) => (
    <ChoiceField
      label={label}
      value={how[name]}
      options={options}
      onChange={(value) => setHow({ ...how, [name]: value })}
    />
  )

  return (
    <Modal
      title="Interpret Footage"
      subtitle={item.name}
      width={340}
      onClose={onClose}
      confirmLabel="Anwenden"
      onConfirm={apply}
    >
      {choice('alphaMode', 'Alpha Channel', ALPHA_MODES)}
      <label>
        <span className={FIELD_LABEL_CLASS}>Conform Frame Rate</span>
        <NumberInput
          min={1}
          max={240}
          step={0.001}
          placeholder="Use source rate"
          value={rate}
          onChange={(event) => setRate(event.target.value)}
          className={inputClass({ size: 'sm' })}
        />
      </label>
      {choice('fieldOrder', 'Field Order', FIELD_ORDERS)}
      {choice('inputColorSpace', 'Eingangs-Farbraum', COLOR_SPACES)}
    </Modal>
  )
}
