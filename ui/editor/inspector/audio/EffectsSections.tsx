import type { AudioEffectParams } from '@/common/project'
import { ResettableSlider, SearchableSection } from '@/ui/editor/kit'
import { ChoiceRow } from '@/ui/shell/kit'
import { AUDIO_EFFECTS, type AudioEffectEntry, type AudioEffectParam, EQ_BANDS } from './effectTable'
import { useClipAudio } from './useClipAudio'

interface ParamRowProps {
  param: AudioEffectParam
  value: unknown
  onChange: (value: unknown) => void
}

const ParamRow = ({ param, value, onChange }: ParamRowProps) =>
  'options' in param ? (
    <ChoiceRow label={param.label} value={String(value)} options={param.options} onChange={onChange} />
  ) : (
    <ResettableSlider {...param} defaultValue={param.neutral} value={Number(value)} onChange={onChange} />
  )

function EffectSection({ id, title, icon, params }: AudioEffectEntry) {
  const { audio, changeEffect, removeEffect } = useClipAudio()
  const stored = audio.effects?.[id]
  // What is shown is written too, since an effect has values of its own for what is missing.
  const shown = {
    ...Object.fromEntries(params.map(({ key, neutral }) => [key, neutral])),
    ...stored,
  } as AudioEffectParams
  const { enabled, ...values } = shown
  return (
    <SearchableSection
      title={title}
      icon={icon}
      defaultOpen={Boolean(enabled)}
      hasChanges={Boolean(enabled)}
      onReset={() => removeEffect(id)}
    >
      {params.map((param) => (
        <ParamRow
          key={param.key}
          param={param}
          value={shown[param.key]}
          onChange={(value) => changeEffect(id, { ...values, [param.key]: value })}
        />
      ))}
    </SearchableSection>
  )
}

type Band = Partial<Record<'frequency' | 'gain' | 'Q', number>>

function EqualizerSection() {
  const { audio, changeEffect, removeEffect } = useClipAudio()
  const stored = audio.effects?.parametricEQ
  const known = Array.isArray(stored?.bands) ? (stored.bands as Band[]) : []
  const bands: Band[] = known.length ? known : EQ_BANDS.map(({ frequency }) => ({ frequency, gain: 0, Q: 1 }))
  const labelOf = ({ frequency = 1000 }: Band) =>
    EQ_BANDS.find((band) => band.frequency === frequency)?.label ?? `${Math.round(frequency)} Hz`
  return (
    <SearchableSection
      title="Equalizer"
      icon="equalizer"
      defaultOpen={Boolean(stored?.enabled)}
      hasChanges={Boolean(stored?.enabled)}
      onReset={() => removeEffect('parametricEQ')}
    >
      {bands.map((band, index) => (
        <ResettableSlider
          key={index}
          label={labelOf(band)}
          value={band.gain ?? 0}
          min={-24}
          max={24}
          step={0.5}
          unit=" dB"
          onChange={(gain) => changeEffect('parametricEQ', { bands: bands.with(index, { ...band, gain }) })}
        />
      ))}
    </SearchableSection>
  )
}

const EQUALIZER_BEFORE = 'compressor'

/** By which each of them is found. */
export const AUDIO_EFFECT_WORDS = [
  'Equalizer eq klang bass höhen',
  ...AUDIO_EFFECTS.map(({ title, words }) => `${title} ${words}`),
]

/** Everything that can be done to a clip's sound. */
export function AudioEffectsSections() {
  return AUDIO_EFFECTS.flatMap((entry) => [
    ...(entry.id === EQUALIZER_BEFORE ? [<EqualizerSection key="equalizer" />] : []),
    <EffectSection key={entry.id} {...entry} />,
  ])
}
