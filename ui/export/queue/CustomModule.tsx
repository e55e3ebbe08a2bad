import { formatControls, PICTURE_CODECS } from '@/common/export'
import { ChoiceRow, LabeledRow, SmallButton } from '@/ui/shell/kit'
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
      <ChoiceRow
        label="Video Codec"
        fullWidth
        value={custom.codec}
        options={PICTURE_CODECS}
        onChange={(value) => onChange(withCodec(custom, value))}
      />
      <ChoiceRow
        label="Audio Codec"
        fullWidth
        value={custom.audioCodec}
        options={soundsFor(custom.codec)}
        onChange={(value) => onChange(withSound(custom, value))}
      />
      <LabeledRow label="Breite">
        <SizeField title="Breite" value={custom.width} onChange={(width) => change({ width })} />
      </LabeledRow>
      <LabeledRow label="Höhe">
        <SizeField title="Höhe" value={custom.height} onChange={(height) => change({ height })} />
      </LabeledRow>
      <ChoiceRow
        label="FPS"
        fullWidth
        value={custom.fps}
        placeholder={`${custom.fps.toLocaleString('de-DE')} fps`}
        options={FRAME_RATES.map((fps) => ({ value: fps, label: `${fps} fps` }))}
        onChange={(value) => change({ fps: Number(value) })}
      />
      <ChoiceRow
        label="Bitrate"
        fullWidth
        title={takesBitrate ? undefined : 'Dieser Codec hat seine eigene, feste Qualität'}
        disabled={!takesBitrate}
        value={custom.bitrate}
        options={BITRATES.map((rate) => ({ value: rate, label: `${rate}bps` }))}
        onChange={(bitrate) => change({ bitrate })}
      />
      <SmallButton variant="ghost" className="col-span-2 mt-2 justify-self-end" onClick={onSave}>
        Save as Output Module
      </SmallButton>
    </div>
  )
}
