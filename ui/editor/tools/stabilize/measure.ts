import type { CameraMotion } from '@/common/motion'
import { createStore } from '@/common/store'
import type { SourceStretch } from '@/common/timeline'
import { desktop } from '@/host/bridge'

const known = new Map<string, CameraMotion>()
const MOST_KNOWN = 20
export const stretchKey = ({ path, start, end }: SourceStretch) => `${path}|${start}|${end}`

export const knownMotion = (stretch: SourceStretch | null) =>
  stretch ? known.get(stretchKey(stretch)) : undefined

/** Percent of what is being measured, by its stretch. It goes on while other clips or panels are looked at. */
export const measuring = createStore<Readonly<Record<string, number>>>({})
const running = new Map<string, AbortController>()

function tell(key: string, percent: number | null) {
  measuring.set(({ [key]: _, ...others }) => (percent === null ? others : { ...others, [key]: percent }))
}

export function stopMeasuring(stretch: SourceStretch) {
  const key = stretchKey(stretch)
  running.get(key)?.abort()
  running.delete(key)
  tell(key, null)
}

/** Measures how the camera shook; `knownMotion` tells it afterwards. Fails with its reason, unless it was stopped. */
export async function measureMotion(stretch: SourceStretch): Promise<void> {
  const key = stretchKey(stretch)
  if (known.has(key) || running.has(key)) return
  const stop = new AbortController()
  const isRunning = () => running.get(key) === stop
  running.set(key, stop)
  tell(key, 0)
  try {
    const motion = await desktop().motion.camera(stretch, {
      onProgress: (percent) => isRunning() && tell(key, percent),
      signal: stop.signal,
    })
    if (known.size >= MOST_KNOWN) known.delete(known.keys().next().value!)
    known.set(key, motion)
  } catch (error) {
    if (!stop.signal.aborted) throw error
  } finally {
    if (isRunning()) {
      running.delete(key)
      tell(key, null)
    }
  }
}
