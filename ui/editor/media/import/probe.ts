import { fitWithin } from '@/common/geometry'
import { toJpeg, withVideoFrame } from '@/ui/pictures'

const UNKNOWN = { duration: 0, thumbnail: null, width: 0, height: 0 }
const LONGER_SIDE = 320
const TIMEOUT_MS = 8000

/** What the page itself can tell of a video; never fails. */
export async function probeVideoFile(address: string, name: string) {
  const found = await withVideoFrame(
    address,
    (video) => {
      const { videoWidth, videoHeight, duration } = video
      const size = fitWithin(videoWidth, videoHeight, LONGER_SIDE)
      return {
        duration: Number.isFinite(duration) ? duration : 0,
        thumbnail: toJpeg(video, size.width, size.height),
        width: videoWidth,
        height: videoHeight,
      }
    },
    { at: (duration) => (duration > 0.5 ? Math.min(1, duration * 0.1) : 0), timeoutMs: TIMEOUT_MS },
  )
  if (!found) console.debug('[MediaInputPanel] Video element could not decode metadata:', name)
  return found ?? UNKNOWN
}

export const probeAudioDuration = (address: string, name: string): Promise<number> =>
  new Promise((resolve) => {
    const audio = document.createElement('audio')
    const settle = (duration: number) => {
      clearTimeout(timer)
      audio.removeAttribute('src')
      audio.load()
      resolve(duration)
    }
    const timer = setTimeout(() => settle(0), TIMEOUT_MS)
    audio.preload = 'metadata'
    audio.onloadedmetadata = () => settle(Number.isFinite(audio.duration) ? audio.duration : 0)
    audio.onerror = () => {
      if (!audio.hasAttribute('src')) return
      console.warn('[MediaInputPanel] Failed to load audio metadata:', name)
      settle(0)
    }
    audio.src = address
  })
