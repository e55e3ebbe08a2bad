import { formatControls, PICTURE_CODECS } from '@/common/export'
import { Button, LabeledRow, SelectField } from '@/ui/shell/kit'
import { BITRATES, FRAME_RATES, type OutputPreset, soundsFor, withCodec, withSound } from './modules'
import { SizeField } from './OutputModuleRow'

interface CustomModuleProps {
  custom: OutputPreset
  onChange: (custom: OutputPreset) => void
  onSave: () => void
}

export function CustomModule({ custom, onChange, onSave }: CustomModuleProps) {
  const change = (changed: Partial<OutputPreset>) => onChange({ ...custom, ...changed })
  const takesBitrate = formatControls(custom.format, 'desktop', custom.codec ?? undefined).quality
  return (
    <div className="grid grid-cols-2 gap-x-6 gap-y-1 rounded-lg border border-line p-3">
      <LabeledRow label="Video Codec">
        <SelectField
          aria-label="Video Codec"
          value={custom.codec}
          options={PICTURE_CODECS}
          onChange={({ target }) => onChange(withCodec(custom, target.value))}
        />
      </LabeledRow>
      <LabeledRow label="Audio Codec">
        <SelectField
          aria-label="Audio Codec"
          value={custom.audioCodec}
          options={soundsFor(custom.codec)}
          onChange={({ target }) => onChange(withSound(custom, target.value))}
        />
      </LabeledRow>
      <LabeledRow label="Breite">
        <SizeField title="Breite" value={custom.width} onChange={(width) => change({ width })} />
      </LabeledRow>
      <LabeledRow label="Höhe">
        <SizeField title="Höhe" value={custom.height} onChange={(height) => change({ height })} />
      </LabeledRow>
      <LabeledRow label="FPS">
        <SelectField
          aria-label="FPS"
          value={custom.fps}
          options={FRAME_RATES.map((fps) => ({ value: fps, label: `${fps} fps` }))}
          onChange={({ target }) => change({ fps: Number(target.value) })}
        />
      </LabeledRow>
      <LabeledRow label="Bitrate">
        <SelectField
          aria-label="Bitrate"
          title={takesBitrate ? undefined : 'Dieser Codec hat seine eigene, feste Qualität'}
          disabled={!takesBitrate}
          value={custom.bitrate}
          options={BITRATES.map((rate) => ({ value: rate, label: `${rate}bps` }))}
          onChange={({ target }) => change({ bitrate: target.value })}
        />
      </LabeledRow>
      <Button variant="ghost" size="xs" className="col-span-2 mt-2 justify-self-end" onClick={onSave}>
        Save as Output Module
      </Button>
    </div>
  )
}
