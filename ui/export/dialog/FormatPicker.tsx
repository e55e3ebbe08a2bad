import { FIELD_LABEL_CLASS, InlineNumberField, LabeledRow, SegmentedControl, Slider } from '@/ui/shell/kit'
import { findFormat, formatControls, groupFormats } from '../presets'
import type { ExportSettings } from './settings'

interface FormatPickerProps {
  settings: ExportSettings
  onChange: (change: Partial<Pick<ExportSettings, 'format' | 'quality'>>) => void
  disabled: boolean
}

export function FormatPicker({ settings, onChange, disabled }: FormatPickerProps) {
  const { format, codec, quality } = settings
  const setQuality = (quality: number) => onChange({ quality })
  return (
    <section>
      <h3 className={FIELD_LABEL_CLASS}>Format</h3>
      {groupFormats('desktop').map(({ id, label, formats }) => (
        <LabeledRow key={id} label={label}>
          <SegmentedControl
            ariaLabel={label}
            value={format}
            options={formats.map(({ id, label, description, extension }) => ({
              value: id,
              label,
              title: `${description} (${extension})`,
            }))}
            disabled={disabled}
            onChange={(format) => onChange({ format })}
          />
        </LabeledRow>
      ))}
      <p className="text-[11px] text-muted">
        {findFormat(format)?.description}
        {codec === 'prores' && ' · ProRes 422 HQ'}
      </p>
      {formatControls(format, 'desktop', codec).quality && (
        <Slider
          label="Qualität"
          value={quality}
          min={1}
          max={100}
          disabled={disabled}
          onChange={setQuality}
          className="mt-2"
          valueSlot={
            <InlineNumberField
              value={quality}
              unit="%"
              min={1}
              max={100}
              ariaLabel="Qualität in Prozent"
              disabled={disabled}
              onChange={setQuality}
            />
          }
        />
      )}
    </section>
  )
}
