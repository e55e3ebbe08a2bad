import { useEffect, useRef, useState } from 'react'
import type { AutoReframe, QualitySettings } from '@/common/project'
import { sourceStretchOf } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { useClip } from '@/ui/editor/inspector'
import { FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useEditorSelector } from '@/ui/editor/state'
import { LabeledRow, SelectField } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

const FORMATS = ['16:9', '9:16', '1:1', '4:5'].map((value) => ({ value, label: value }))
type FocusPoint = NonNullable<AutoReframe['focusPoint']>
const OFF = { value: '', label: 'Aus' }
const FOCUS = [
  { value: 'center', label: 'Mitte' },
  { value: 'face', label: 'Gesicht' },
  { value: 'motion', label: 'Bewegung' },
]

/** Cuts another format out of a clip, around what matters in it. */
export function ReframeSection() {
  const { clip, changeProps } = useClip()
  const media = useEditorSelector((state) => state.media.find(({ id }) => id === clip.mediaId))
  const quality = (clip.props?.quality ?? {}) as QualitySettings
  const { autoReframe: stored, ...others } = quality
  const isOn = Boolean(stored?.enabled)
  const change = (values: Partial<AutoReframe>) =>
    changeProps({ quality: { ...quality, autoReframe: { ...stored, enabled: true, ...values } } })
  const [looked, setLooked] = useState<{ focusPoint: FocusPoint; percent: number } | null>(null)
  const running = useRef<AbortController | null>(null)
  useEffect(() => () => running.current?.abort(), [])
  const latest = useRef(change)
  latest.current = change

  async function chooseFocus(focusPoint: FocusPoint) {
    if (!focusPoint || focusPoint === 'center') return change({ focusPoint })
    const found = sourceStretchOf(clip, media)
    // A still picture has one moment.
    const stretch = found && clip.type === 'image' ? { ...found, start: 0, end: 0 } : found
    if (!stretch) return globalToast.error('Die Datei dieses Clips liegt nicht auf diesem Computer.')
    const stop = new AbortController()
    running.current = stop
    setLooked({ focusPoint, percent: 0 })
    try {
      const focusPath = await desktop().motion.focus(
        { ...stretch, on: focusPoint },
        {
          signal: stop.signal,
          onProgress: (percent) => setLooked({ focusPoint, percent }),
        },
      )
      latest.current({ focusPoint, focusPath })
    } catch (error) {
      if (stop.signal.aborted) return
      console.warn('[AutoReframe] Nothing to look at found:', error)
      globalToast.error(
        `${focusPoint === 'face' ? 'Ein Gesicht' : 'Die Bewegung'} konnte nicht gefunden werden: ${(error as Error).message}`,
      )
    } finally {
      setLooked(null)
    }
  }
  return (
    <FixedSection
      title="Auto-Reframe"
      icon="crop_free"
      hasChanges={Boolean(stored)}
      onReset={() => changeProps({ quality: others })}
    >
      <LabeledRow label="Ziel-Format">
        <SelectField
          aria-label="Ziel-Format"
          value={isOn ? (stored?.targetAspect ?? '16:9') : ''}
          options={isOn ? FORMATS : [OFF, ...FORMATS]}
          onChange={({ target }) =>
            target.value && change({ targetAspect: target.value as AutoReframe['targetAspect'] })
          }
        />
      </LabeledRow>
      {isOn && (
        <>
          <LabeledRow label="Fokuspunkt">
            <SelectField
              aria-label="Fokuspunkt"
              value={looked?.focusPoint ?? stored?.focusPoint ?? 'center'}
              options={clip.type === 'video' ? FOCUS : FOCUS.filter(({ value }) => value !== 'motion')}
              disabled={looked !== null}
              onChange={({ target }) => void chooseFocus(target.value as FocusPoint)}
            />
          </LabeledRow>
          {looked && (
            <p role="status" className="text-[11px] text-muted">
              {looked.focusPoint === 'face' ? 'Gesichter werden' : 'Die Bewegung wird'} gesucht:{' '}
              {looked.percent} %
            </p>
          )}
          <ResettableSlider
            label="Sicherer Bereich"
            value={stored?.safeZone ?? 80}
            min={20}
            max={100}
            unit="%"
            defaultValue={80}
            onChange={(safeZone) => change({ safeZone })}
          />
        </>
      )}
    </FixedSection>
  )
}
