import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { DEFAULT_BG_BLUR } from '@/ui/render/background-fill'
import { useClip } from '../panel/ClipContext'

/** Fills what the chosen clips leave free of the frame with their own pictures, blurred. */
export function BackgroundBlurSection() {
  const { clip, changeProps } = useClip()
  const bgBlur = clip.props?.bgBlur as Partial<typeof DEFAULT_BG_BLUR> | undefined
  const shown = { ...DEFAULT_BG_BLUR, ...bgBlur }
  const change = (values: Partial<typeof shown>) => changeProps({ bgBlur: { ...bgBlur, ...values } })
  return (
    <FixedSection
      title="Unscharfer Hintergrund"
      icon="blur_on"
      hasChanges={shown.enabled}
      onReset={() => changeProps({ bgBlur: { ...DEFAULT_BG_BLUR } })}
    >
      <CheckRow
        label="Freie Ränder füllen"
        checked={shown.enabled}
        onChange={(enabled) => change({ enabled })}
      />
      {shown.enabled && (
        <>
          <ResettableSlider
            label="Unschärfe"
            value={shown.intensity}
            min={0}
            max={100}
            unit="%"
            defaultValue={DEFAULT_BG_BLUR.intensity}
            onChange={(intensity) => change({ intensity })}
          />
          <ResettableSlider
            label="Abdunkeln"
            value={shown.dim}
            min={0}
            max={60}
            unit="%"
            onChange={(dim) => change({ dim })}
          />
        </>
      )}
    </FixedSection>
  )
}
