import { type AutoExposure, DEFAULT_AUTO_EXPOSURE } from '@/common/colour'
import { compositionWith, keepFound } from '@/common/editing'
import { clipById } from '@/common/editing/effects'
import { sourceStretchOf } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { CheckRow, FixedSection, OfOneNote, rowsOf } from '@/ui/editor/kit'
import { stopLastingWork, useEditor, useLastingWork, workOn } from '@/ui/editor/state'
import { ProgressBar, SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import type { GradingProps } from '../useGrading'

const STOPS = { max: 4, step: 0.1, unit: ' Blenden' }

export function AutoExposureSection({ grading: { clip } }: GradingProps) {
  const { apply, getState } = useEditor()
  const work = `faceLight|${clip.id}`
  const progress = useLastingWork(work)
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
  const measure = async () => {
    const stretch = sourceStretchOf(
      clip,
      getState().media.find(({ id }) => id === clip.mediaId),
    )
    if (!stretch) return globalToast.error('Die Datei dieses Clips liegt nicht auf diesem Computer.')
    const project = compositionWith(currentProject.get()!, clip.id)
    try {
      const faces = await workOn(work, (options) => desktop().motion.faceLight(stretch, options))
      if (!faces) return
      keepFound(project, clip, 'autoExposure', 'Automatische Belichtung', ({ props }, placed) => ({
        ...(props?.autoExposure as AutoExposure | undefined),
        enabled: true,
        faces: faces.map(([time, light]) => [placed(time), light]),
      }))
    } catch (error) {
      console.warn('[AutoExposure] No light of faces:', error)
      // The clip may not be the one that is looked at any more.
      const title = clip.title || clip.name
      globalToast.error(
        `Automatische Belichtung${title ? ` von „${title}“` : ''}: ${(error as Error).message}`,
      )
    }
  }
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
        checked={settings.enabled || progress !== null}
        onChange={(enabled) => {
          stop()
          if (enabled && !stored?.faces) void measure()
          else change({ enabled })
        }}
      />
      <OfOneNote>Gemessen wird nur dieser Clip.</OfOneNote>
      {progress !== null && (
        <div className="flex items-center gap-2 text-muted text-xs">
          <span className="flex-1">
            Gesichter werden gemessen… {progress} %
            <ProgressBar value={progress / 100} label="Fortschritt" className="mt-1" />
          </span>
          <SmallButton onClick={stop}>Abbrechen</SmallButton>
        </div>
      )}
      {settings.enabled && (
        <>
          {rows.slider('maxStops', 'Größte Korrektur', { ...STOPS, initial: DEFAULT_AUTO_EXPOSURE.maxStops })}
          {rows.slider('smoothing', 'Glättung', { max: 98, initial: DEFAULT_AUTO_EXPOSURE.smoothing })}
          {progress === null && <SmallButton onClick={measure}>Neu messen</SmallButton>}
        </>
      )}
    </FixedSection>
  )
}
