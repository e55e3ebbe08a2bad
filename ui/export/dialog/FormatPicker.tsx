import { codecsOf, findFormat, formatControls, groupFormats, type HdrMode, usualCodec } from '@/common/export'
import {
  FIELD_LABEL_CLASS,
  InlineNumberField,
  LabeledRow,
  SegmentedControl,
  Slider,
  Toggle,
} from '@/ui/shell/kit'
import type { ExportSettings } from './settings'

interface FormatPickerProps {
  settings: ExportSettings
  onChange: (change: Partial<Pick<ExportSettings, 'format' | 'quality' | 'codec' | 'alpha' | 'hdr'>>) => void
  disabled: boolean
}

const RANGES: { value: HdrMode | ''; label: string; title: string }[] = [
  { value: '', label: 'SDR', title: 'Für alle Bildschirme' },
  { value: 'hdr10', label: 'HDR10', title: 'HDR-Aufnahmen behalten ihr Licht (BT.2020, PQ)' },
  { value: 'hlg', label: 'HLG', title: 'HDR-Aufnahmen behalten ihr Licht (BT.2020, HLG)' },
]

export const FormatPicker = ({ settings: { format }, onChange, disabled }: FormatPickerProps) => (
  <section>
    <h3 className={FIELD_LABEL_CLASS}>Format</h3>
    {groupFormats('desktop').map(({ id, label, formats }) => (
      <div key={id} className="mt-2 first-of-type:mt-0">
        <p className="mb-1 text-[11px] text-muted">{label}</p>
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
          className="grid! h-auto! w-full auto-rows-[minmax(32px,auto)] grid-cols-4"
        />
      </div>
    ))}
  </section>
)

/** What there is to choose within a format. */
export function FormatDetails({ settings, onChange, disabled }: FormatPickerProps) {
  const { format, codec, quality, alpha = false } = settings
  const controls = formatControls(format, 'desktop', codec)
  const codecs = codecsOf(format)
  const setQuality = (quality: number) => onChange({ quality })
  const { label, description } = findFormat(format)!
  return (
    <section>
      <h3 className={FIELD_LABEL_CLASS}>{label}</h3>
      <p className="mb-2 text-xs text-muted">{description}</p>
      {codecs.length > 0 && (
        <SegmentedControl
          ariaLabel="Codec"
          value={codec ?? usualCodec(format)}
          options={codecs}
          disabled={disabled}
          onChange={(codec) => onChange({ codec })}
          className="mb-2 w-full"
        />
      )}
      {codec === 'h265' && (
        <LabeledRow label="Helligkeitsumfang">
          <SegmentedControl
            ariaLabel="Helligkeitsumfang"
            value={settings.hdr ?? ''}
            options={RANGES}
            disabled={disabled}
            onChange={(hdr) => onChange({ hdr: hdr || null })}
          />
        </LabeledRow>
      )}
      {controls.alpha && (
        <Toggle
          label="Alpha-Kanal (transparenter Hintergrund)"
          checked={alpha}
          disabled={disabled}
          onChange={(alpha) => onChange({ alpha })}
        />
      )}
      {controls.quality && (
        <Slider
          label="Qualität"
          value={quality}
          min={1}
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
