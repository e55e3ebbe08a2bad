import { useEffect, useRef, useState } from 'react'
import type { AutoReframe, QualitySettings } from '@/common/project'
import { desktop } from '@/host/bridge'
import { useClip } from '@/ui/editor/inspector'
import { FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useEditorSelector } from '@/ui/editor/state'
import { LabeledRow, SelectField } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { sourceStretchOf } from '../stabilize/measure'

const FORMATS = ['16:9', '9:16', '1:1', '4:5'].map((value) => ({ value, label: value }))
const OFF = { value: '', label: 'Aus' }
const FOCUS = [
  { value: 'center', label: 'Mitte' },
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
  const [isLooking, setLooking] = useState(false)
  const running = useRef<AbortController | null>(null)
  useEffect(() => () => running.current?.abort(), [])
  const latest = useRef(change)
  latest.current = change

  async function chooseFocus(focusPoint: AutoReframe['focusPoint']) {
    if (focusPoint !== 'motion') return change({ focusPoint })
    const stretch = sourceStretchOf(clip, media)
    if (!stretch) return globalToast.error('Die Datei dieses Clips liegt nicht auf diesem Rechner.')
    const stop = new AbortController()
    running.current = stop
    setLooking(true)
    try {
      const focusPath = await desktop().motion.focus(stretch, { signal: stop.signal })
      latest.current({ focusPoint, focusPath })
    } catch (error) {
      if (stop.signal.aborted) return
      console.warn('[AutoReframe] No motion found:', error)
      globalToast.error(`Die Bewegung konnte nicht gefunden werden: ${(error as Error).message}`)
    } finally {
      setLooking(false)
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
              value={stored?.focusPoint ?? 'center'}
              options={clip.type === 'video' ? FOCUS : FOCUS.slice(0, 1)}
              disabled={isLooking}
              onChange={({ target }) => void chooseFocus(target.value as AutoReframe['focusPoint'])}
            />
          </LabeledRow>
          {isLooking && (
            <p role="status" className="text-[11px] text-muted">
              Die Bewegung im Film wird gesucht …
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
