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

const placeNow = ({ time, rate, at }: PlayheadAt) => time + ((preciseNow() - at) / 1000) * rate

/** Whether a clock is where another one must be by now that was told of it and goes on by itself. */
export const isInStep = (clock: PlayheadClock, told: PlayheadAt) =>
  Math.abs(timeOf(clock) - placeNow(told)) < IN_STEP_S

/** Keeps a clock in step with one in another window. */
export function followPlayhead(clock: PlayheadClock, told: PlayheadAt) {
  const { time, playing, rate } = told
  // Backwards there is nothing to run by itself: every step is told.
  if (!playing || rate <= 0) {
    if (clock.playing) clock.pause()
    clock.seek(time)
    return
  }
  if (clock.playing && clock.playbackRate === rate && isInStep(clock, told)) return
  clock.seek(placeNow(told))
  if (!clock.playing) clock.play()
  clock.setPlaybackRate(rate)
}
