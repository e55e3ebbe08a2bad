import type { QualitySettings } from '@/common/project'
import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { ChoiceRow } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

type Section = 'denoise' | 'lighting' | 'deflicker'

/** One part of a clip's quality settings, and how it is changed and cleared. */
function useQuality<Name extends Section>(name: Name) {
  const { clip, changeProps } = useClip()
  const quality = (clip.props?.quality ?? {}) as QualitySettings
  const { [name]: stored, ...others } = quality
  return {
    stored,
    change: (values: Partial<NonNullable<QualitySettings[Name]>>) =>
      changeProps({ quality: { ...quality, [name]: { enabled: true, ...stored, ...values } } }),
    clear: () => changeProps({ quality: others }),
  }
}

export function DenoiseSection() {
  const { stored, change, clear } = useQuality('denoise')
  return (
    <FixedSection title="Entrauschen" icon="grain" hasChanges={Boolean(stored)} onReset={clear}>
      <CheckRow
        label="Rauschen entfernen"
        checked={Boolean(stored?.enabled)}
        onChange={(enabled) => change({ enabled })}
      />
      {stored?.enabled && (
        <>
          <ResettableSlider
            label="Stärke"
            value={stored.strength ?? 50}
            min={0}
            max={100}
            unit="%"
            defaultValue={50}
            onChange={(strength) => change({ strength })}
          />
          <ResettableSlider
            label="Details bewahren"
            value={stored.preserveDetail ?? 50}
            min={0}
            max={100}
            unit="%"
            defaultValue={50}
            onChange={(preserveDetail) => change({ preserveDetail })}
          />
        </>
      )}
    </FixedSection>
  )
}

const LIGHT = [
  { key: 'exposure', label: 'Belichtung' },
  { key: 'highlights', label: 'Lichter' },
  { key: 'shadows', label: 'Schatten' },
] as const

export function LightingSection() {
  const { stored, change, clear } = useQuality('lighting')
  return (
    <FixedSection title="Licht" icon="light_mode" hasChanges={Boolean(stored)} onReset={clear}>
      <CheckRow
        label="Licht ausgleichen"
        checked={Boolean(stored?.enabled)}
        onChange={(enabled) => change({ enabled })}
      />
      {stored?.enabled &&
        LIGHT.map(({ key, label }) => (
          <ResettableSlider
            key={key}
            label={label}
            value={stored[key] ?? 0}
            min={-100}
            max={100}
            defaultValue={0}
            onChange={(value) => change({ [key]: value })}
          />
        ))}
    </FixedSection>
  )
}

const FLICKER = [
  { value: 'auto', label: 'Alles' },
  { value: '50hz', label: 'Lampen mit 50 Hz' },
  { value: '60hz', label: 'Lampen mit 60 Hz' },
]

export function DeflickerSection() {
  const { stored, change, clear } = useQuality('deflicker')
  return (
    <FixedSection title="Flimmern" icon="flare" hasChanges={Boolean(stored)} onReset={clear}>
      <CheckRow
        label="Flimmern beruhigen"
        checked={Boolean(stored?.enabled)}
        onChange={(enabled) => change({ enabled })}
      />
      {stored?.enabled && (
        <ChoiceRow
          label="Was flimmert"
          fullWidth
          value={stored.mode ?? 'auto'}
          options={FLICKER}
          onChange={(mode) => change({ mode })}
        />
      )}
      {stored?.enabled && (stored.mode ?? 'auto') === 'auto' && (
        <ResettableSlider
          label="Bilder"
          value={stored.frameRange ?? 5}
          min={2}
          max={6}
          defaultValue={5}
          onChange={(frameRange) => change({ frameRange })}
        />
      )}
    </FixedSection>
  )
}
