import { formatAsTurned } from '@/common/layout'
import type { AutoReframe, QualitySettings } from '@/common/project'
import { useClip } from '@/ui/editor/inspector'
import { FixedSection, LastingWork, OfOneNote, rowsOf } from '@/ui/editor/kit'
import { stopLastingWork, useLastingWork } from '@/ui/editor/state'
import { ChoiceRow, choicesOf } from '@/ui/shell/kit'
import { type FocusPoint, findFocus, searchFor, withReframe } from './findFocus'

const FORMATS = ['16:9', '9:16', '1:1', '4:5'] as const
const FOCUS = choicesOf({ center: 'Mitte', face: 'Gesicht', motion: 'Bewegung' })

/** Cuts another format out of a clip, around what matters in it. */
export function ReframeSection() {
  const { clip, changeProps, editClipProperties } = useClip()
  const quality = (clip.props?.quality ?? {}) as QualitySettings
  const stored = quality.autoReframe
  const isOn = Boolean(stored?.enabled)
  const format = isOn ? formatAsTurned(stored?.targetAspect ?? '16:9', clip.props?.rotation) : ''
  const change = (values: Partial<AutoReframe>) => changeProps({ quality: withReframe(quality, values) })
  const reshape = (qualityOf: (quality?: QualitySettings, rotation?: number) => QualitySettings) =>
    editClipProperties(({ props = {} }) => ({
      quality: qualityOf(props.quality as QualitySettings | undefined, props.rotation),
    }))
  const isFaceSought = useLastingWork(searchFor('face', clip)) !== null
  const isMotionSought = useLastingWork(searchFor('motion', clip)) !== null
  const sought = isFaceSought ? 'face' : isMotionSought ? 'motion' : null
  const chooseFocus = (focusPoint: FocusPoint) =>
    focusPoint === 'center' ? change({ focusPoint }) : findFocus(clip, focusPoint)
  return (
    <FixedSection
      title="Auto-Reframe"
      icon="crop_free"
      hasChanges={Boolean(stored)}
      onReset={() => {
        if (sought) stopLastingWork(searchFor(sought, clip))
        reshape(({ autoReframe: _, ...others } = {}) => others)
      }}
    >
      <ChoiceRow
        label="Ziel-Format"
        fullWidth
        value={format}
        options={(isOn ? [...new Set([...FORMATS, format])] : ['', ...FORMATS]).map((value) => ({
          value,
          label: value || 'Aus',
        }))}
        onChange={(value) =>
          value &&
          reshape((quality, rotation) =>
            withReframe(quality, { targetAspect: formatAsTurned(value, rotation) }),
          )
        }
      />
      {isOn && (
        <>
          <ChoiceRow
            label="Fokuspunkt"
            fullWidth
            value={sought ?? stored?.focusPoint ?? 'center'}
            options={clip.type === 'video' ? FOCUS : FOCUS.filter(({ value }) => value !== 'motion')}
            disabled={sought !== null}
            onChange={(value) => void chooseFocus(value)}
          />
          <OfOneNote>Gesicht und Bewegung werden nur in diesem Clip gesucht.</OfOneNote>
          <LastingWork name={searchFor('face', clip)} text="Gesichter werden gesucht…" />
          <LastingWork name={searchFor('motion', clip)} text="Die Bewegung wird gesucht…" />
          {rowsOf(stored ?? {}, change).slider('safeZone', 'Sicherer Bereich', { min: 20, initial: 80 })}
        </>
      )}
    </FixedSection>
  )
}
