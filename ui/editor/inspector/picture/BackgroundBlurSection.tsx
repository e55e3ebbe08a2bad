import { clipTypesThatAre, type TimelineClip } from '@/common/project'
import { FixedSection, rowsOf } from '@/ui/editor/kit'
import { DEFAULT_BG_BLUR } from '@/ui/render/background-fill'
import { useClip } from '../panel/ClipContext'
import { useChosenClips } from '../panel/chosenClips'

const PICTURES = clipTypesThatAre('fitted')

/** Fills what the chosen clips leave free of the frame with their own pictures, blurred. */
export function BackgroundBlurSection() {
  const { clip, editClipProperties } = useClip()
  const { clips } = useChosenClips(PICTURES)
  const blurOf = ({ props }: TimelineClip) => props?.bgBlur as Partial<typeof DEFAULT_BG_BLUR> | undefined
  const isOn = clips.every((one) => blurOf(one)?.enabled)
  const shown = { ...DEFAULT_BG_BLUR, ...blurOf(clip), enabled: isOn }
  const rows = rowsOf(shown, (values) =>
    editClipProperties((one) => ({ bgBlur: { ...blurOf(one), ...values } })),
  )
  return (
    <FixedSection
      title="Unscharfer Hintergrund"
      icon="blur_on"
      hasChanges={clips.some((one) => blurOf(one)?.enabled)}
      onReset={() => editClipProperties({ bgBlur: { ...DEFAULT_BG_BLUR } })}
    >
      {rows.check('enabled', 'Freie Ränder füllen')}
      {shown.enabled && rows.slider('intensity', 'Unschärfe', { initial: DEFAULT_BG_BLUR.intensity })}
      {shown.enabled && rows.slider('dim', 'Abdunkeln', { max: 60 })}
    </FixedSection>
  )
}
