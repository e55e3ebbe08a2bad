import { DEFAULT_ENHANCE, type QualitySettings } from '@/common/project'
import { FixedSection, rowsOf } from '@/ui/editor/kit'
import { useClip } from '../panel/ClipContext'

/** Livelier colours and clearer edges at one switch. */
export function EnhanceSection() {
  const { clip, changeProps } = useClip()
  const { enhance, ...others } = (clip.props?.quality ?? {}) as QualitySettings
  const shown = { enabled: false, ...DEFAULT_ENHANCE, ...enhance }
  const rows = rowsOf(shown, (values) =>
    changeProps({ quality: { ...others, enhance: { ...shown, ...values } } }),
  )
  const percent = (key: keyof typeof DEFAULT_ENHANCE, label: string) =>
    shown.enabled && rows.slider(key, label, { initial: DEFAULT_ENHANCE[key] })
  return (
    <FixedSection
      title="Bild verbessern"
      icon="auto_fix_high"
      hasChanges={Boolean(enhance)}
      onReset={() => changeProps({ quality: others })}
    >
      {rows.check('enabled', 'Verbessern')}
      {percent('intensity', 'Intensität')}
      {percent('sharpness', 'Schärfe')}
      {percent('clarity', 'Klarheit')}
    </FixedSection>
  )
}
