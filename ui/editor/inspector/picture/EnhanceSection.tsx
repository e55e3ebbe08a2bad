import type { QualitySettings } from '@/common/project'
import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { DEFAULT_ENHANCE } from '@/ui/render/looks'
import { useClip } from '../panel/ClipContext'

const ROWS = [
  { key: 'intensity', label: 'Intensität' },
  { key: 'sharpness', label: 'Schärfe' },
  { key: 'clarity', label: 'Klarheit' },
] as const

/** Livelier colours and clearer edges at one switch. */
export function EnhanceSection() {
  const { clip, changeProps } = useClip()
  const { enhance, ...others } = (clip.props?.quality ?? {}) as QualitySettings
  const shown = { enabled: false, ...DEFAULT_ENHANCE, ...enhance }
  const change = (values: Partial<typeof shown>) =>
    changeProps({ quality: { ...others, enhance: { ...shown, ...values } } })
  return (
    <FixedSection
      title="Bild verbessern"
      icon="auto_fix_high"
      hasChanges={Boolean(enhance)}
      onReset={() => changeProps({ quality: others })}
    >
      <CheckRow label="Verbessern" checked={shown.enabled} onChange={(enabled) => change({ enabled })} />
      {shown.enabled &&
        ROWS.map(({ key, label }) => (
          <ResettableSlider
            key={key}
            label={label}
            value={shown[key]}
            min={0}
            max={100}
            unit="%"
            defaultValue={DEFAULT_ENHANCE[key]}
            onChange={(value) => change({ [key]: value })}
          />
        ))}
    </FixedSection>
  )
}
