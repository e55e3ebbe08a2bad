import { DEFAULT_ENHANCE, type QualitySettings } from '@/common/project'
import { FixedSection, rowsOf } from '@/ui/editor/kit'
import { choicesOf } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

/** One part of a clip's quality settings; its rows, while it is on. */
function useQuality<Name extends 'enhance' | 'denoise' | 'lighting' | 'deflicker'>(name: Name) {
  const { clip, changeProps } = useClip()
  const quality = (clip.props?.quality ?? {}) as QualitySettings
  type Values = NonNullable<QualitySettings[Name]>
  const { [name]: stored, ...others } = quality
  return {
    values: stored,
    isOn: stored?.enabled,
    rows: rowsOf<Values>(stored ?? {}, (values) =>
      changeProps({ quality: { ...quality, [name]: { ...stored, ...values } } }),
    ),
    reset: { hasChanges: Boolean(stored), onReset: () => changeProps({ quality: others }) },
  }
}

/** Livelier colours and clearer edges at one switch. */
export function EnhanceSection() {
  const { isOn, rows, reset } = useQuality('enhance')
  const percent = (key: keyof typeof DEFAULT_ENHANCE, label: string) =>
    isOn && rows.slider(key, label, { initial: DEFAULT_ENHANCE[key] })
  return (
    <FixedSection title="Bild verbessern" icon="auto_fix_high" {...reset}>
      {rows.check('enabled', 'Verbessern')}
      {percent('intensity', 'Intensität')}
      {percent('sharpness', 'Schärfe')}
      {percent('clarity', 'Klarheit')}
    </FixedSection>
  )
}

export function DenoiseSection() {
  const { isOn, rows, reset } = useQuality('denoise')
  return (
    <FixedSection title="Entrauschen" icon="grain" {...reset}>
      {rows.check('enabled', 'Rauschen entfernen')}
      {isOn && rows.slider('strength', 'Stärke', { initial: 50 })}
      {isOn && rows.slider('preserveDetail', 'Details bewahren', { initial: 50 })}
    </FixedSection>
  )
}

const AROUND_ZERO = { min: -100, unit: '' }

export function LightingSection() {
  const { isOn, rows, reset } = useQuality('lighting')
  return (
    <FixedSection title="Licht" icon="light_mode" {...reset}>
      {rows.check('enabled', 'Licht anpassen')}
      {isOn && rows.slider('exposure', 'Belichtung', AROUND_ZERO)}
      {isOn && rows.slider('highlights', 'Lichter', AROUND_ZERO)}
      {isOn && rows.slider('shadows', 'Schatten', AROUND_ZERO)}
    </FixedSection>
  )
}

const FLICKER = choicesOf({ auto: 'Alles', '50hz': 'Lampen mit 50 Hz', '60hz': 'Lampen mit 60 Hz' })

export function DeflickerSection() {
  const { isOn, values, rows, reset } = useQuality('deflicker')
  const isOfAll = (values?.mode ?? 'auto') === 'auto'
  return (
    <FixedSection title="Flimmern" icon="flare" {...reset}>
      {rows.check('enabled', 'Flimmern beruhigen')}
      {isOn && rows.choice('mode', 'Was flimmert', FLICKER, 'auto', { fullWidth: true })}
      {isOn && isOfAll && rows.slider('frameRange', 'Bilder', { min: 2, max: 6, unit: '', initial: 5 })}
    </FixedSection>
  )
}
