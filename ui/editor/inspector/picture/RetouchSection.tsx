import type { FineTuningSettings } from '@/common/project'
import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useClip } from '../panel/ClipContext'

const ROWS = [
  { part: 'face', key: 'smoothing', label: 'Haut glätten' },
  { part: 'face', key: 'brighten', label: 'Bild aufhellen' },
  { part: 'face', key: 'eyeEnhance', label: 'Mehr Kontrast' },
  { part: 'hair', key: 'shine', label: 'Kräftigere Farben' },
] as const

/** What switching it on does at first. */
const START = { face: { smoothing: 40, brighten: 20, eyeEnhance: 30 }, hair: { shine: 30 } }

/** Flatters the people in the picture. */
export function RetouchSection() {
  const { clip, changeProps } = useClip()
  const { retouch, ...others } = (clip.props?.fineTuning ?? {}) as FineTuningSettings
  const change = (values: FineTuningSettings['retouch']) =>
    changeProps({ fineTuning: { ...others, retouch: { ...retouch, ...values } } })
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
        onChange={(enabled) => change({ ...(!retouch && START), enabled })}
      />
      {retouch?.enabled &&
        ROWS.map(({ part, key, label }) => {
          const values: Record<string, number | undefined> = retouch[part] ?? {}
          return (
            <ResettableSlider
              key={key}
              label={label}
              value={values[key] ?? 0}
              min={0}
              max={100}
              unit="%"
              defaultValue={0}
              onChange={(value) => change({ enabled: true, [part]: { ...values, [key]: value } })}
            />
          )
        })}
    </FixedSection>
  )
}
