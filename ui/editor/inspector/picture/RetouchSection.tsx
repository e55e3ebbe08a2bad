import type { FineTuningSettings } from '@/common/project'
import { CheckRow, FixedSection, rowsOf } from '@/ui/editor/kit'
import { useClip } from '../panel/ClipContext'

/** What switching it on does at first. */
const START = { face: { smoothing: 40, brighten: 20, eyeEnhance: 30 }, hair: { shine: 30 } }

/** Flatters the people in the picture. */
export function RetouchSection() {
  const { clip, changeProps, editClipProperties } = useClip()
  const { retouch, ...others } = (clip.props?.fineTuning ?? {}) as FineTuningSettings
  const change = (values: FineTuningSettings['retouch']) =>
    changeProps({ fineTuning: { ...others, retouch: { ...retouch, ...values } } })
  const face = rowsOf(retouch?.face ?? {}, (values) => change({ face: { ...retouch?.face, ...values } }))
  const hair = rowsOf(retouch?.hair ?? {}, (values) => change({ hair: { ...retouch?.hair, ...values } }))
  return (
    <FixedSection
      title="Retusche"
      icon="face_retouching_natural"
      hasChanges={Boolean(retouch)}
      onReset={() => changeProps({ fineTuning: others })}
    >
      <CheckRow
        label="Retuschieren"
        checked={Boolean(retouch?.enabled)}
        onChange={(enabled) =>
          editClipProperties(({ props }) => {
            const own = props?.fineTuning as FineTuningSettings | undefined
            return { fineTuning: { ...own, retouch: { ...(own?.retouch ?? START), enabled } } }
          })
        }
      />
      {retouch?.enabled && (
        <>
          {face.slider('smoothing', 'Haut glätten')}
          {face.slider('brighten', 'Bild aufhellen')}
          {face.slider('eyeEnhance', 'Mehr Kontrast')}
          {hair.slider('shine', 'Kräftigere Farben')}
        </>
      )}
    </FixedSection>
  )
}
