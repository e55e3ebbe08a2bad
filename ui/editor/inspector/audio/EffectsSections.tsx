/*
 * Draws a section of controls for each entry of the effect table, with the equalizer put in at a
 * fixed place among them. Both kinds of section read the stored effect through `useClipAudio` and
 * write with a function that gets the effect as stored and returns the new values. The equalizer
 * stands apart because its values lie in a list of bands, not under one key per parameter.
 */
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

/**
 * The presence of `options` decides between a choice and a slider. Stored values are of unknown
 * type, hence the conversion to text or number; the caller fills gaps with neutral values first,
 * since a missing one would become NaN here.
 */
const ParamRow = ({ param, value, onChange }: ParamRowProps) =>
  'options' in param ? (
    <ChoiceRow label={param.label} value={String(value)} options={param.options} onChange={onChange} />
  ) : (
    <ResettableSlider {...param} defaultValue={param.neutral} value={Number(value)} onChange={onChange} />
  )

function EffectSection({ id, title, icon, params }: AudioEffectEntry) {
  const { audio, changeEffect, removeEffect } = useClipAudio()
  // Each parameter's key with its neutral value. It lies beneath the stored values both when they
  // are shown and when one of them is written.
  const neutral: AudioEffectParams = Object.fromEntries(params.map(({ key, neutral }) => [key, neutral]))
  const shown = { ...neutral, ...audio.effects?.[id] }
  return (
    <SearchableSection
      title={title}
      icon={icon}
      defaultOpen={Boolean(shown.enabled)}
      hasChanges={Boolean(shown.enabled)}
      onReset={() => removeEffect(id)}
    >
      {params.map((param) => (
        <ParamRow
          key={param.key}
          param={param}
          value={shown[param.key]}
          // What is shown is written too, since an effect has values of its own for what is missing.
          onChange={(value) => changeEffect(id, (own) => ({ ...neutral, ...own, [param.key]: value }))}
        />
      ))}
    </SearchableSection>
  )
}

/**
 * Each field may be missing, so readers bring their own fallback: a gain of 0, or 1000 as the
 * frequency for the label.
 */
type Band = Partial<Record<'frequency' | 'gain' | 'Q', number>>

/**
 * Without stored bands, or with an empty list, this gives the table's bands at gain 0. Display and
 * writing both go through here, so the first slider that is moved stores the whole set: that band
 * with its new gain, the others at 0.
 */
const bandsOf = ({ bands }: AudioEffectParams = {}): Band[] =>
  Array.isArray(bands) && bands.length > 0
    ? bands
    : EQ_BANDS.map(({ frequency }) => ({ frequency, gain: 0, Q: 1 }))

/** The bands with one louder or quieter, which a clip may not have yet. */
function withGain(bands: Band[], band: Band, gain: number): Band[] {
  // Looked up by frequency and not by position, since the list written to may hold other bands
  // than the one shown. Of two bands with the same frequency the first is changed.
  const at = bands.findIndex(({ frequency }) => frequency === band.frequency)
  // The check for a miss is needed: `with(-1, …)` would count from the end and overwrite the last
  // band. A missing band is appended instead, without sorting. Both ways return a new list and
  // leave the old one as it was.
  return at < 0 ? [...bands, { ...band, gain }] : bands.with(at, { ...bands[at], gain })
}

function EqualizerSection() {
  const { audio, changeEffect, removeEffect } = useClipAudio()
  const stored = audio.effects?.parametricEQ
  // Only an exact frequency from the table gets its name; another one is labelled by its rounded
  // number, so 2500.4 reads "2500 Hz".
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
      {bandsOf(stored).map((band, index) => (
        <ResettableSlider
          key={index}
          label={labelOf(band)}
          value={band.gain ?? 0}
          min={-24}
          max={24}
          step={0.5}
          unit=" dB"
          onChange={(gain) =>
            changeEffect('parametricEQ', (own) => ({ bands: withGain(bandsOf(own), band, gain) }))
          }
        />
      ))}
    </SearchableSection>
  )
}

/**
 * The `id` of the table entry that the equalizer is drawn before. It has to match an entry, or the
 * equalizer doesn't appear at all.
 */
const EQUALIZER_BEFORE = 'compressor'

/** By which each of them is found. */
export const AUDIO_EFFECT_WORDS = [
  'Equalizer eq klang bass höhen',
  ...AUDIO_EFFECTS.map(({ title, words }) => `${title} ${words}`),
]

/** Everything that can be done to a clip's sound. */
export const AudioEffectsSections = () =>
  AUDIO_EFFECTS.flatMap((entry) => [
    ...(entry.id === EQUALIZER_BEFORE ? [<EqualizerSection key="equalizer" />] : []),
    <EffectSection key={entry.id} {...entry} />,
  ])
