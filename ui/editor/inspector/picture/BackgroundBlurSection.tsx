import { FixedSection, rowsOf } from '@/ui/editor/kit'
import { DEFAULT_BG_BLUR } from '@/ui/render/background-fill'
import { useClip } from '../panel/ClipContext'

/** Fills what the chosen clips leave free of the frame with their own pictures, blurred. */
export function BackgroundBlurSection() {
  const { clip, changeProps } = useClip()
  const bgBlur = clip.props?.bgBlur as Partial<typeof DEFAULT_BG_BLUR> | undefined
  const shown = { ...DEFAULT_BG_BLUR, ...bgBlur }
  const rows = rowsOf(shown, (values) => changeProps({ bgBlur: { ...bgBlur, ...values } }))
  return (
    <FixedSection
      title="Unscharfer Hintergrund"
      icon="blur_on"
      hasChanges={shown.enabled}
      onReset={() => changeProps({ bgBlur: { ...DEFAULT_BG_BLUR } })}
    >
      {rows.check('enabled', 'Freie Ränder füllen')}
      {shown.enabled && rows.slider('intensity', 'Unschärfe', { initial: DEFAULT_BG_BLUR.intensity })}
      {shown.enabled && rows.slider('dim', 'Abdunkeln', { max: 60 })}
    </FixedSection>
  )
}
