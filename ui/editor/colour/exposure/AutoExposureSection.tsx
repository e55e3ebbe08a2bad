import { type AutoExposure, DEFAULT_AUTO_EXPOSURE } from '@/common/colour'
import { clipById } from '@/common/editing/effects'
import { CheckRow, FixedSection, LastingWork, OfOneNote, rowsOf } from '@/ui/editor/kit'
import { stopLastingWork, useEditor, useLastingWork } from '@/ui/editor/state'
import { SmallButton } from '@/ui/shell/kit'
import type { GradingProps } from '../useGrading'
import { faceWork, measureFaces } from './measureFaces'

const STOPS = { max: 4, step: 0.1, unit: ' Blenden' }

export function AutoExposureSection({ grading: { clip } }: GradingProps) {
  const { apply, getState } = useEditor()
  const work = faceWork(clip)
  const isMeasured = useLastingWork(work) !== null
  const stop = () => stopLastingWork(work)

  const stored = clip.props?.autoExposure as AutoExposure | undefined
  const settings = { ...DEFAULT_AUTO_EXPOSURE, ...stored }
  const change = (values: Partial<AutoExposure>) => {
    const newest = clipById(getState(), clip.id)?.props?.autoExposure as AutoExposure | undefined
    const value = { ...newest, ...values }
    const payload = { clipId: clip.id, property: 'autoExposure', value }
    apply([{ type: 'UPDATE_CLIP_PROPS', payload }], {
      label: 'Automatische Belichtung',
      merge: `autoExposure|${clip.id}|${Object.keys(values)}`,
    })
  }
  const rows = rowsOf(settings, change)
  return (
    <FixedSection
      title="Automatische Belichtung"
      icon="face"
      hasChanges={Boolean(stored)}
      onReset={() => {
        stop()
        const payload = { clipId: clip.id, property: 'autoExposure', value: undefined }
        apply([{ type: 'UPDATE_CLIP_PROPS', payload }], { label: 'Automatische Belichtung' })
      }}
    >
      <CheckRow
        label="Gesichter gleich hell halten"
        checked={settings.enabled || isMeasured}
        onChange={(enabled) => {
          stop()
          if (enabled && !stored?.faces) void measureFaces(clip)
          else change({ enabled })
        }}
      />
      <OfOneNote>Gemessen wird nur dieser Clip.</OfOneNote>
      <LastingWork name={work} text="Gesichter werden gemessen…" />
      {settings.enabled && (
        <>
          {rows.slider('maxStops', 'Größte Korrektur', { ...STOPS, initial: DEFAULT_AUTO_EXPOSURE.maxStops })}
          {rows.slider('smoothing', 'Glättung', { max: 98, initial: DEFAULT_AUTO_EXPOSURE.smoothing })}
          {!isMeasured && <SmallButton onClick={() => void measureFaces(clip)}>Neu messen</SmallButton>}
        </>
      )}
    </FixedSection>
  )
}
