import { cleanupVideoElement } from '@/ui/shell/kit'
import { faceLightOf } from './faces'

const WIDTH = 320
const HEIGHT = 180
const STEP = 0.5
/** Of long clips the light is known in larger steps. */
const MOST_STEPS = 240
const ANSWERS_WITHIN_MS = 20_000

function answer(video: HTMLVideoElement, event: 'loadeddata' | 'seeked'): Promise<void> {
  const listening = new AbortController()
  const { signal } = listening
  return new Promise<void>((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('Das Video antwortet nicht.')), ANSWERS_WITHIN_MS)
    signal.addEventListener('abort', () => clearTimeout(timer))
    video.addEventListener(event, () => resolve(), { signal })
    video.addEventListener('error', () => reject(new Error('Das Video konnte nicht gelesen werden.')), {
      signal,
    })
  }).finally(() => listening.abort())
}

interface MeasureOptions {
  onProgress: (share: number) => void
  signal: AbortSignal
}

/** The light of the faces between two times of a video. */
export async function measureFaces(
  address: string,
  [from, to]: readonly [number, number],
  { onProgress, signal }: MeasureOptions,
): Promise<[time: number, light: number | null][]> {
  const video = document.createElement('video')
  video.muted = true
  video.crossOrigin = 'anonymous'
  video.preload = 'auto'
  const loaded = answer(video, 'loadeddata')
  video.src = address
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })!
  const count = Math.max(1, Math.min(MOST_STEPS, Math.ceil((to - from) / STEP)))
  const faces: [number, number | null][] = []
  try {
    await loaded
    for (let i = 0; i <= count; i++) {
      signal.throwIfAborted()
      // The very end of a film has no picture.
      const time = from + ((to - from) * i) / count
      const shown = answer(video, 'seeked')
      video.currentTime = Math.min(time, Math.max(from, to - 0.05))
      await shown
      context.drawImage(video, 0, 0, WIDTH, HEIGHT)
      faces.push([time, faceLightOf(context.getImageData(0, 0, WIDTH, HEIGHT))])
      onProgress(i / count)
    }
    return faces
  } finally {
    cleanupVideoElement(video)
  }
}
