/*
 * Reads a video or a sound through readMedium and puts zeros in place of an answer that did not
 * come, so a duration of 0 can mean unknown.
 */
import { fitWithin } from '@/common/geometry'
import { readMedium } from '@/ui/pictures'

const UNKNOWN = { duration: 0, thumbnail: null, width: 0, height: 0 }
const LONGER_SIDE = 320
const TIMEOUT_MS = 8000

/** What the page itself can tell of a video; never fails. */
export async function probeVideoFile(address: string, name: string) {
  const found = await readMedium(address, 'video', {
    // The picture is taken a tenth into the film, but at 1 s at the latest: 4 s gives 0.4, 60 s
    // gives 1, and 0.5 s or less gives 0.
    at: (duration) => (duration > 0.5 ? Math.min(1, duration * 0.1) : 0),
    thumbnail: ({ width, height }) => fitWithin(width, height, LONGER_SIDE),
    timeoutMs: TIMEOUT_MS,
  })
  if (!found) console.debug('[MediaInputPanel] Video element could not decode metadata:', name)
  return found ?? UNKNOWN
}

export async function probeAudioDuration(address: string, name: string): Promise<number> {
  const found = await readMedium(address, 'audio', { timeoutMs: TIMEOUT_MS })
  if (!found) console.warn('[MediaInputPanel] Failed to load audio metadata:', name)
  return found?.duration ?? 0
}
