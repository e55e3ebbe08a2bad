import { frameToTicks, ticksToFrame } from '@/common/time'
import type { FrameRate } from '../model/types'

/** Two minutes of a smooth film: what takes longer moves so slowly that fewer keys show the same. */
export const MOST_BETWEEN = 7200

/** The frames between two times, for movements that no easing describes. */
export function* framesBetween(start: number, end: number, fps: FrameRate): Generator<number> {
  const first = ticksToFrame(start, fps) + 1
  const step = Math.max(1, Math.ceil((ticksToFrame(end, fps) - first) / MOST_BETWEEN))
  for (let frame = first; ; frame += step) {
    const tick = frameToTicks(frame, fps)
    if (tick >= end) return
    yield tick
  }
}
