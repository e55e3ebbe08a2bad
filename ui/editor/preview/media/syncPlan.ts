import { clamp } from '@/common/basics'
import { frameIndexAt, seekTarget } from '@/common/timeline'

interface ElementMoment {
  time: number
  /** Seconds, not a number while unknown. */
  duration: number
  seeking: boolean
  paused: boolean
  /** Source seconds that went by during the seek that has just ended. */
  missed?: number
}

/** What it should do. */
interface WantedMoment {
  /** Source seconds. */
  time: number
  /** Source seconds a second; 0 to hold the picture, below 0 for backwards. */
  rate: number
  /** Of the source's pictures; null for sound alone and where nobody knows. */
  fps: number | null
  /** Held only for a moment while others play: a seek would cost more than a frame that is slightly off. */
  isPassing?: boolean
  /** Nobody hears how its rate is bent. */
  isSilent?: boolean
}

const SLOWEST = 0.0625
const FASTEST = 16
/** Further off than this, catching up would take longer than a seek. */
const SEEK_BEYOND = 0.5
const CORRECT_BEYOND = 0.03
const CORRECT_UNTIL = 0.008
/** How much of its distance an element makes good in a second, and how far its rate may be bent for it. */
const CORRECTION = { heard: { pull: 2, most: 0.1 }, silent: { pull: 4, most: 0.25 } }
const SAME_WITHOUT_FRAMES = 0.02
const SAME_IN_PASSING = 0.15

function showsWanted(element: ElementMoment, { time, fps, isPassing }: WantedMoment): boolean {
  if (isPassing) return Math.abs(element.time - time) < SAME_IN_PASSING
  return fps
    ? frameIndexAt(element.time, fps) === frameIndexAt(time, fps)
    : Math.abs(element.time - time) < SAME_WITHOUT_FRAMES
}

/**
 * How to bring an element to where its clip is. Playing ones are bent back by their rate, since every seek
 * stutters; held ones are put on the exact frame. It is `correcting` until the element has caught up.
 */
export function planSync(element: ElementMoment, wanted: WantedMoment, correcting = false) {
  const inside = (time: number) =>
    element.duration > 0 ? clamp(time, 0, Math.max(0, element.duration - 0.001)) : Math.max(0, time)
  if (wanted.rate < SLOWEST) {
    // A player that is stopped may show the frame after the one of its time, so only a seek settles it.
    const isSettled = element.paused || wanted.isPassing
    const isThere =
      element.seeking || (isSettled && showsWanted(element, { ...wanted, time: inside(wanted.time) }))
    const target = inside(seekTarget(wanted.time, wanted.fps))
    return { play: false, rate: 1, seekTo: isThere ? null : target, correcting: false }
  }
  const rate = clamp(wanted.rate, SLOWEST, FASTEST)
  if (element.seeking) return { play: true, rate, seekTo: null, correcting: false }
  const drift = element.time - wanted.time
  const off = Math.abs(drift)
  // One that comes too late would do so again and again: it is sent to where the film will be by then.
  const target = inside(wanted.time + (element.missed ?? 0))
  if (off > SEEK_BEYOND) return { play: true, rate, seekTo: target, correcting: false }
  if (off <= (correcting ? CORRECT_UNTIL : CORRECT_BEYOND))
    return { play: true, rate, seekTo: null, correcting: false }
  const { pull, most } = wanted.isSilent ? CORRECTION.silent : CORRECTION.heard
  const bent = rate * (1 - clamp(drift * pull, -most, most))
  return { play: true, rate: clamp(bent, SLOWEST, FASTEST), seekTo: null, correcting: true }
}
