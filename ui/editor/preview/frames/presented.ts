import { frameIndexAt, seekTarget } from '@/common/timeline'

/** Milliseconds without a picture after which the file is loaded anew: its decoder may have got stuck. */
const STUCK_AFTER = 10_000
/** Whoever waits for a film's frame gives up a little later, and couldn't say which clip it was. */
const GIVE_UP_AFTER = 25_000
/** Frames of the screen without a new picture after a seek that stayed in the old one. They take longer on a busy machine. */
const SILENT_FRAMES = 40

export const nextAnimationFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()))

export async function animationFrames(count: number) {
  for (let i = 0; i < count; i++) await nextAnimationFrame()
}

/** The media time of the picture that a video has now; null without one. */
function shownTime(video: HTMLVideoElement): number | null {
  if (video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return null
  try {
    const frame = new VideoFrame(video)
    const time = frame.timestamp / 1e6
    frame.close()
    return time
  } catch {
    return null
  }
}

/** Seeks and resolves when the video has its picture of that time, however long it takes to come. */
async function seekTo(video: HTMLVideoElement, target: number, isWanted: (time: number) => boolean) {
  const before = video.seeking ? null : shownTime(video)
  if (before !== null && isWanted(before) && isWanted(video.currentTime)) return
  video.currentTime = target
  const started = performance.now()
  let hasReloaded = false
  // One that is taken off the page meanwhile belongs to no picture any more.
  for (let silence = 0; silence < SILENT_FRAMES && video.isConnected; ) {
    const waited = performance.now() - started
    if (video.error || waited > GIVE_UP_AFTER) throw new Error(`did not decode ${target.toFixed(3)}s`)
    const shown = video.seeking ? null : shownTime(video)
    if (shown !== null && (isWanted(shown) || shown !== before)) return
    if (shown !== null) silence++
    else if (waited > STUCK_AFTER && !hasReloaded) {
      hasReloaded = true
      video.load()
      video.currentTime = target
    }
    await nextAnimationFrame()
  }
}

/** Shows the exact frame of a time in a video element, for files that only an element can play. */
export async function presentFrame(video: HTMLVideoElement, time: number, fps: number | null): Promise<void> {
  const last = Math.max(0, (video.duration || Number.POSITIVE_INFINITY) - 0.001)
  const target = Math.min(seekTarget(time, fps), last)
  const isWanted = (shown: number) =>
    fps ? frameIndexAt(shown, fps) === frameIndexAt(target, fps) : shown === target
  await seekTo(video, target, isWanted)
  // Once in a while a seek ends beside its aim.
  if (fps && !isWanted(shownTime(video) ?? target)) await seekTo(video, target, isWanted)
  await animationFrames(3)
}
