import { frameIndexAt, seekTarget } from '@/common/timeline'

/** Milliseconds; whoever waits for a film's frame gives up a little later than both, and couldn't say which clip it was. */
const DECODE_WITHIN = 10_000
const DECODE_AGAIN_WITHIN = 15_000
const SILENT_FOR = 700

export const nextAnimationFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()))

export async function animationFrames(count: number) {
  for (let i = 0; i < count; i++) await nextAnimationFrame()
}

/** Where a video stood when a picture came, and that picture's own time. */
const lastPicture = new WeakMap<HTMLVideoElement, { standing: number; mediaTime: number }>()

/** When a file's pictures come: so many a second, from the first one on. */
interface Pictures {
  fps: number | null
  delay: number
}

/** Seeks and resolves with the media time of the picture that is on the screen then; null when none came. */
function presentedAfterSeek(
  video: HTMLVideoElement,
  target: number,
  { fps, delay }: Pictures,
  within: number,
): Promise<number | null> {
  const last = lastPicture.get(video)
  const isThere =
    fps &&
    last?.standing === video.currentTime &&
    frameIndexAt(last.mediaTime - delay, fps) === frameIndexAt(target - delay, fps)
  return new Promise((resolve) => {
    let request = 0
    let silence: ReturnType<typeof setTimeout> | undefined
    const done = (mediaTime: number | null) => {
      clearTimeout(timer)
      clearTimeout(silence)
      clearInterval(watch)
      video.cancelVideoFrameCallback(request)
      video.removeEventListener('seeked', onSeeked)
      video.removeEventListener('error', onError)
      resolve(mediaTime)
    }
    const timer = setTimeout(() => done(null), within)
    // One that is taken off the page meanwhile belongs to no picture any more.
    const watch = setInterval(() => !video.isConnected && done(null), 100)
    const ask = () => {
      request = video.requestVideoFrameCallback((_, { mediaTime }) => {
        if (video.seeking) return ask()
        lastPicture.set(video, { standing: video.currentTime, mediaTime })
        done(mediaTime)
      })
    }
    // A seek inside the shown frame brings no new picture, and so no callback. On a busy machine a new one
    // may come long after its seek.
    const onSeeked = () => {
      const giveUp = () => !video.seeking && done(video.currentTime)
      if (isThere) void animationFrames(3).then(giveUp)
      else silence = setTimeout(giveUp, SILENT_FOR)
    }
    const onError = () => done(null)
    video.addEventListener('seeked', onSeeked)
    video.addEventListener('error', onError)
    ask()
    video.currentTime = target
  })
}

/** Shows the exact frame of a time in a video element, for files that only an element can play. */
export async function presentFrame(video: HTMLVideoElement, time: number, pictures: Pictures): Promise<void> {
  const { fps, delay } = pictures
  const last = Math.max(0, (video.duration || Number.POSITIVE_INFINITY) - 0.001)
  const target = Math.min(seekTarget(time, fps) + delay, last)
  let shown = video.error ? null : await presentedAfterSeek(video, target, pictures, DECODE_WITHIN)
  if (!video.isConnected) return
  if (shown === null && !video.error) {
    video.load()
    shown = await presentedAfterSeek(video, target, pictures, DECODE_AGAIN_WITHIN)
  }
  if (!video.isConnected) return
  if (shown === null) throw new Error(`did not decode ${time.toFixed(3)}s`)
  if (fps && frameIndexAt(shown - delay, fps) !== frameIndexAt(target - delay, fps))
    await presentedAfterSeek(video, target, pictures, DECODE_WITHIN)
  await animationFrames(3)
}
