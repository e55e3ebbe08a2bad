import { type AutoExposure, DEFAULT_AUTO_EXPOSURE } from '@/common/colour'
import { clipById } from '@/common/editing/effects'
import { mediumTime } from '@/common/timeline'
import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { mediaAddress } from '@/ui/editor/preview'
import { stopLastingWork, useEditor, useLastingWork, workOn } from '@/ui/editor/state'
import { Button, ProgressBar } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import type { GradingProps } from '../useGrading'
import { measureFaces } from './measureFaces'

/** The part of its medium that a clip shows. */
const sourceRange = (clip: GradingProps['grading']['clip']): [number, number] => {
  const from = clip.sourceIn ?? clip.inPoint ?? 0
  const to = clip.sourceOut ?? clip.outPoint ?? from + clip.duration
  const ends = [mediumTime(clip, from), mediumTime(clip, to)]
  return [Math.min(...ends), Math.max(...ends)]
}

/** Keeps the faces of a clip in the same light. */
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
  const measure = async () => {
    const media = getState().media.find(({ id }) => id === clip.mediaId)
    const address = mediaAddress(media, { ...clip, isReversed: false })
    try {
      if (!address) throw new Error('Das Medium dieses Clips fehlt.')
      const faces = await workOn(work, (options) => measureFaces(address, sourceRange(clip), options))
      if (faces?.every(([, light]) => light === null))
        throw new Error('In diesem Clip wurde kein Gesicht gefunden.')
      if (faces) change({ enabled: true, faces })
    } catch (error) {
      // The clip may not be the one that is looked at any more.
      const reason = error instanceof Error ? error.message : error
      globalToast.error(`Automatische Belichtung${clip.name ? ` von „${clip.name}“` : ''}: ${reason}`)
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
      {progress !== null && (
        <div className="flex items-center gap-2 text-muted text-xs">
          <span className="flex-1">
            Gesichter werden gemessen… {Math.round(progress * 100)} %
            <ProgressBar value={progress} label="Fortschritt" className="mt-1" />
          </span>
          <Button size="xs" variant="secondary" onClick={stop}>
            Abbrechen
          </Button>
        </div>
      )}
      {settings.enabled && (
        <>
          <ResettableSlider
            label="Größte Korrektur"
            min={0}
            max={4}
            step={0.1}
            unit=" Blenden"
            defaultValue={DEFAULT_AUTO_EXPOSURE.maxStops}
            value={settings.maxStops}
            onChange={(maxStops) => change({ maxStops })}
          />
          <ResettableSlider
            label="Glättung"
            min={0}
            max={98}
            unit="%"
            defaultValue={DEFAULT_AUTO_EXPOSURE.smoothing}
            value={settings.smoothing}
            onChange={(smoothing) => change({ smoothing })}
          />
          {progress === null && (
            <Button size="xs" variant="secondary" onClick={measure}>
              Neu messen
            </Button>
          )}
        </>
      )}
    </FixedSection>
  )
}
