import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { inWords } from '@/common/reasons'
import { type ActiveClip, movesWithSound, soundSpans, type Timeline, withNested } from '@/common/timeline'
import { fileNow } from '@/host/bridge'
import { globalToast } from '@/ui/shell/toast'
import { type ReadSound, readSpans, TimelineSound } from '../audio/timelineSound'
import type { PreviewScope } from './previewScope'

/** So much is read at once: an edit changes the sound of little, and a whole film would fill the memory. */
const STRETCH_S = 30
/** What is seen at the end of a stretch is heard for a moment longer. */
const LENGTH_S = STRETCH_S + 0.5
const READ_AHEAD_S = 8
const MOST_KEPT = 4

class Stretches {
  private readonly read = new Map<string, TimelineSound>()
  private readonly reading = new Map<string, Promise<void>>()
  private told = ''

  constructor(private readonly tells: boolean) {}

  get = (key: string) => this.read.get(key)

  load(key: string, from: number, samples: () => Promise<Float32Array>, onLoad: () => void): Promise<void> {
    const running = this.reading.get(key)
    if (running) return running
    const load = samples()
      .catch((error) => {
        // After the next edit its file may be there.
        this.reading.delete(key)
        const reason = inWords(error)
        if (this.tells && reason !== this.told)
          globalToast.warning(`Was sich mit dem Ton bewegt, steht hier still: ${reason}`)
        this.told = reason
        return new Float32Array(0)
      })
      .then((samples) => {
        this.read.set(key, new TimelineSound(samples, from))
        for (const old of [...this.read.keys()].slice(0, -MOST_KEPT)) {
          this.read.delete(old)
          this.reading.delete(old)
        }
        onLoad()
      })
    this.reading.set(key, load)
    return load
  }
}

/** The sound at the present time, for the clips that move with it. It is read only when there is one. */
export function useTimelineSound(
  timeline: Timeline,
  visible: readonly ActiveClip[],
  time: number,
  fps: number,
  { late }: PreviewScope,
  /** For pages that can't ask the host. */
  readSound?: ReadSound,
): { audioLevels: [number, number]; frequencyData: Uint8Array } | null {
  const isNeeded = withNested(visible).some(movesWithSound)
  const from = Math.floor(time / STRETCH_S) * STRETCH_S
  const isNearEnd = time > from + STRETCH_S - READ_AHEAD_S
  const wanted = useMemo(
    () =>
      (isNeeded ? [from, ...(isNearEnd ? [from + STRETCH_S] : [])] : []).map((from) => {
        const spans = readSound ? [] : soundSpans(timeline, from, from + LENGTH_S)
        const read = () => (readSound ? readSound(from, LENGTH_S) : readSpans(spans))
        const files = spans.map(({ filePath }) => fileNow(filePath))
        return { from, key: JSON.stringify([from, spans, files]), read }
      }),
    [isNeeded, timeline, from, isNearEnd, readSound],
  )
  // Another reader knows another sound. In films and on the second screen, a message would lie in the picture.
  const stretches = useMemo(() => new Stretches(!readSound), [readSound])
  const [, setLoaded] = useState<object>()
  useLayoutEffect(() => {
    // Whoever waits for this goes on at once, and must find the clips moved.
    const onLoad = () => flushSync(() => setLoaded({}))
    const [now] = wanted.map(({ key, from, read }) => stretches.load(key, from, read, onLoad))
    if (!now || stretches.get(wanted[0]!.key)) return
    return late.add({ clipId: '', stage: 'picture', prepare: () => now.then(() => undefined) })
  }, [wanted, stretches, late])
  // After an edit the sound of before goes on until the new one is there, or all would collapse for a moment.
  const last = useRef<TimelineSound>(undefined)
  const sound =
    wanted[0] && (stretches.get(wanted[0].key) ?? (last.current?.covers(time) ? last.current : undefined))
  last.current = sound
  return useMemo(() => {
    if (!sound) return null
    const level = sound.levelAt(time, fps)
    return { audioLevels: [level, level], frequencyData: sound.spectrumAt(time) }
  }, [sound, time, fps])
}
