import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { type ActiveClip, type Timeline, withNested } from '@/common/timeline'
import { soundSpans, TimelineSound } from '../audio/timelineSound'
import type { PreviewScope } from './previewScope'

const SOUND_EFFECTS = new Set(['audioWaveform', 'audioSpectrum'])
const ASKS_FOR_SOUND = /\baudio(Level|Frequency|Bass|Mid|Treble)|\bfrequencyData/

/** Whether a clip looks different with another sound. */
function movesWithSound({ effectInstances, props }: Pick<ActiveClip, 'effectInstances' | 'props'>): boolean {
  return (
    (effectInstances ?? []).some(({ enabled, effectId }) => enabled && SOUND_EFFECTS.has(effectId)) ||
    Object.values(props?.expressions ?? {}).some(
      (expression) =>
        expression?.type === 'audioReactive' ||
        (expression?.type === 'custom' && ASKS_FOR_SOUND.test(JSON.stringify(expression))),
    )
  )
}

interface SoundNow {
  audioLevels: [number, number]
  frequencyData: Uint8Array
}

/** The sound at the present time, for the clips that move with it. It is read only when there is one. */
export function useTimelineSound(
  timeline: Timeline,
  visible: readonly ActiveClip[],
  time: number,
  fps: number,
  { late }: PreviewScope,
): SoundNow | null {
  const isNeeded = withNested(visible).some(movesWithSound)
  const key = useMemo(() => (isNeeded ? JSON.stringify(soundSpans(timeline)) : ''), [isNeeded, timeline])
  const [loaded, setLoaded] = useState<{ key: string; sound: TimelineSound } | null>(null)
  const loading = useRef<Promise<unknown>>(Promise.resolve())
  const latestKey = useRef(key)
  useLayoutEffect(() => {
    latestKey.current = key
    if (!key) return
    const load = TimelineSound.load(JSON.parse(key)).catch((error: Error) => {
      console.warn('[PreviewPanel] The sound could not be read for the clips that follow it:', error.message)
      return new TimelineSound(new Float32Array(0))
    })
    // Whoever waits for this goes on at once, and must find the clips moved.
    loading.current = load.then((sound) => {
      if (latestKey.current === key) flushSync(() => setLoaded({ key, sound }))
    })
  }, [key])
  const isMissing = Boolean(key) && loaded?.key !== key
  useLayoutEffect(() => {
    if (!isMissing) return
    return late.add({
      clipId: '',
      stage: 'picture',
      prepare: () => loading.current.then(() => undefined),
    })
  }, [isMissing, late])
  return useMemo(() => {
    if (!key || loaded?.key !== key) return null
    const level = loaded.sound.levelAt(time, fps)
    return { audioLevels: [level, level], frequencyData: loaded.sound.spectrumAt(time) }
  }, [key, loaded, time, fps])
}
