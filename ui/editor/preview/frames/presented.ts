import { frameIndexAt, seekTarget } from '@/common/timeline'

const DECODE_WITHIN = 3000
const DECODE_AGAIN_WITHIN = 5000

export const nextAnimationFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()))

export async function animationFrames(count: number) {
  for (let i = 0; i < count; i++) await nextAnimationFrame()
}

/** Seeks and resolves with the media time of the picture that is on the screen then; null when none came. */
function presentedAfterSeek(video: HTMLVideoElement, target: number, within: number): Promise<number | null> {
  return new Promise((resolve) => {
    let request = 0
    const done = (mediaTime: number | null) => {
      clearTimeout(timer)
      video.cancelVideoFrameCallback(request)
      video.removeEventListener('seeked', onSeeked)
      video.removeEventListener('error', onError)
      resolve(mediaTime)
    }
    const timer = setTimeout(() => done(null), within)
    const ask = () => {
      request = video.requestVideoFrameCallback((_, { mediaTime }) =>
        video.seeking ? ask() : done(mediaTime),
      )
    }
    // A seek inside the shown frame brings no new picture, and so no callback.
    const onSeeked = () => animationFrames(3).then(() => !video.seeking && done(video.currentTime))
    const onError = () => done(null)
    video.addEventListener('seeked', onSeeked)
    video.addEventListener('error', onError)
    ask()
    video.currentTime = target
  })
}

/** Shows the exact frame of a time in a video element, for files that only an element can play. */
export async function presentFrame(video: HTMLVideoElement, time: number, fps: number | null): Promise<void> {
  const last = Math.max(0, (video.duration || Number.POSITIVE_INFINITY) - 0.001)
  const target = Math.min(seekTarget(time, fps), last)
  let shown = video.error ? null : await presentedAfterSeek(video, target, DECODE_WITHIN)
  if (shown === null && !video.error) {
    video.load()
    shown = await presentedAfterSeek(video, target, DECODE_AGAIN_WITHIN)
  }
  if (shown === null) throw new Error(`did not decode ${time.toFixed(3)}s`)
  const isWrong = fps && Math.abs(frameIndexAt(shown, fps) - frameIndexAt(target, fps)) > 0
  if (isWrong) await presentedAfterSeek(video, target, DECODE_WITHIN)
  await animationFrames(3)
}
