import type { PlayheadClock } from '@/ui/editor/state'
import { type PlayheadAt, preciseNow } from './channel'

/** One picture at 25 a second; less than that nobody sees. */
const IN_STEP_S = 0.04

export const timeOf = (clock: PlayheadClock) => {
  const anchor = clock.getClockAnchor()
  return anchor
    ? anchor.timeline + ((performance.now() - anchor.perfMs) / 1000) * anchor.rate
    : clock.getTime()
}

/** Keeps a clock in step with one in another window. */
export function followPlayhead(clock: PlayheadClock, { time, playing, rate, at }: PlayheadAt) {
  // Backwards there is nothing to run by itself: every step is told.
  if (!playing || rate <= 0) {
    if (clock.playing) clock.pause()
    clock.seek(time)
    return
  }
  const now = time + ((preciseNow() - at) / 1000) * rate
  if (clock.playing && clock.playbackRate === rate && Math.abs(timeOf(clock) - now) < IN_STEP_S) return
  clock.seek(now)
  if (!clock.playing) clock.play()
  clock.setPlaybackRate(rate)
}
