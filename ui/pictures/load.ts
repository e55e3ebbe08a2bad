/*
 * Loads images and video frames off screen for others to draw from, and answers null for what
 * can't be loaded in time. withVideoFrame waits for the first data, seeks if needed, calls the
 * given function and then tears the video down; loadImage hands over the loaded image itself.
 */
import { cleanupVideoElement } from '@/ui/shell/kit'

const once = (target: EventTarget, event: string, signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => target.addEventListener(event, () => resolve(), { once: true, signal }))

interface VideoFrameOptions {
  /** Seconds; a function gets the video's length. */
  at?: number | ((duration: number) => number)
  timeoutMs?: number
}

/**
 * Opens a video off screen, seeks and hands the shown frame over. Answers null when it can't be decoded in
 * time; the decoder is free again afterwards.
 */
export async function withVideoFrame<Result>(
  address: string,
  use: (video: HTMLVideoElement) => Result,
  { at = 0.1, timeoutMs = 10_000 }: VideoFrameOptions = {},
): Promise<Result | null> {
  const video = document.createElement('video')
  video.muted = true
  video.playsInline = true
  // Without it, a canvas that draws a frame from another origin could not be read back.
  video.crossOrigin = 'anonymous'
  video.preload = 'auto'
  const ended = new AbortController()
  const { signal } = ended
  // One promise serves both waits, so timeoutMs covers loading and seeking together.
  const failed = Promise.race([
    once(video, 'error', signal),
    new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, timeoutMs)
      signal.addEventListener('abort', () => clearTimeout(timer))
    }),
  ]).then(() => 'failed' as const)
  try {
    const loaded = once(video, 'loadeddata', signal)
    video.src = address
    if ((await Promise.race([loaded, failed])) === 'failed') return null
    const duration = Number.isFinite(video.duration) ? video.duration : 0
    // A fixed time is kept within the length; a function's result is taken as it is. An unknown
    // length counts as 0, so a fixed time then means no seek.
    const time = typeof at === 'function' ? at(duration) : Math.min(at, duration)
    if (time > 0 && Math.abs(video.currentTime - time) > 0.01) {
      const sought = once(video, 'seeked', signal)
      video.currentTime = time
      if ((await Promise.race([sought, failed])) === 'failed') return null
    }
    // The callback has to finish its work at once: the video is torn down as soon as it returns,
    // even if it returns a promise.
    return use(video)
  } finally {
    ended.abort()
    cleanupVideoElement(video)
  }
}

export const loadImage = (address: string, timeoutMs = 10_000): Promise<HTMLImageElement | null> =>
  new Promise((resolve) => {
    const image = new Image()
    image.crossOrigin = 'anonymous'
    const timer = setTimeout(() => resolve(null), timeoutMs)
    const settle = (result: HTMLImageElement | null) => {
      clearTimeout(timer)
      resolve(result)
    }
    image.onload = () => settle(image)
    image.onerror = () => settle(null)
    image.src = address
  })
