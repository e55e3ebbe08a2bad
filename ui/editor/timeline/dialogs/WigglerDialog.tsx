/*
 * Collects the settings for random keyframes on one property of a clip. A single settings object
 * holds the whole form, the fields write into it through one helper, and it is handed over as it
 * stands on confirmation. The keyframes themselves are made elsewhere; nothing in the film changes
 * while the form is open.
 */
import { useState } from 'react'
import { clipPropertyLabel, type TimelineClip } from '@/common/project'
import {
  ChoiceField,
  choicesOf,
  FIELD_LABEL_CLASS,
  InlineNumberField,
  Modal,
  SegmentedControl,
  Slider,
} from '@/ui/shell/kit'
import { NumberText } from './NumberText'
import { type WiggleSettings, wigglingPropertiesOf } from './wiggle'

interface Props {
  clip: TimelineClip
  onConfirm(settings: WiggleSettings): void
  onCancel(): void
}

export function WigglerDialog({ clip, onConfirm, onCancel }: Props) {
  // A clip whose duration is 0 gets 5 s, so the stretch offered at first is not empty.
  const length = clip.duration || 5
  const [settings, setSettings] = useState<WiggleSettings>({
    property: 'posX',
    start: 0,
    end: length,
    frequency: 5,
    strength: 50,
    noise: 'smooth',
  })
  // Builds on the settings of the current render. Two calls within one event would both start from
  // the same object, and the second would undo the first; put changes that belong together into
  // one call.
  const change = (changes: Partial<WiggleSettings>) => setSettings({ ...settings, ...changes })
  const { property, frequency, strength, noise } = settings

  // Times count in seconds. A cleared field falls back to its own end of the clip, 0 for the start
  // and the clip's length for the end, and a negative number becomes 0.
  const timeField = (label: string, key: 'start' | 'end', fallback: number) => (
    <NumberText
      label={label}
      step={0.1}
      min={0}
      value={settings[key]}
      fallback={fallback}
      onChange={(value) => change({ [key]: value })}
    />
  )
  // Slider and number field show and write the same key, so they stay in step and share the range
  // from 1 to `max`.
  const amountField = (label: string, key: 'frequency' | 'strength', max: number) => (
    <Slider
      label={label}
      value={settings[key]}
      min={1}
      max={max}
      onChange={(value) => change({ [key]: value })}
      valueSlot={
        <InlineNumberField
          value={key === 'frequency' ? frequency : strength}
          min={1}
          max={max}
          onChange={(value) => change({ [key]: value })}
        />
      }
    />
  )

  // The options come from the clip, since a shape has properties to wiggle that a title lacks.
  return (
    <Modal
      variant="plain"
      title="The Wiggler"
      subtitle="Zufällige Keyframes auf einer Eigenschaft erzeugen"
      width={340}
      onClose={onCancel}
      bodyClassName="my-4 flex flex-col gap-3"
      confirmLabel="Anwenden"
      onConfirm={() => onConfirm(settings)}
    >
      <ChoiceField
        label="Eigenschaft"
        value={property}
        options={wigglingPropertiesOf(clip).map((value) => ({ value, label: clipPropertyLabel(value) }))}
        onChange={(property) => change({ property })}
      />
      <div className="flex gap-3">
        {timeField('Start (s)', 'start', 0)}
        {timeField('Ende (s)', 'end', length)}
      </div>
      {amountField('Frequenz (Keyframes/Sek.)', 'frequency', 30)}
      {amountField('Stärke', 'strength', 500)}
      <div>
        <span className={FIELD_LABEL_CLASS}>Rauschtyp</span>
        <SegmentedControl
          ariaLabel="Rauschtyp"
          value={noise}
          options={choicesOf({ smooth: 'Weich', jagged: 'Kantig' })}
          onChange={(value) => change({ noise: value as WiggleSettings['noise'] })}
        />
      </div>
    </Modal>
  )
}
