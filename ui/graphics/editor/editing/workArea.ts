import type { GraphicCompBody } from '@/common/graphics'
import { frameToTicks, quantizeTicks, ticksToFrame } from '@/common/time'
import { playRangeEnd } from './playback'

type Timed = Pick<GraphicCompBody, 'fps' | 'duration' | 'workArea'>

/** The stretch that plays and becomes a film, beginning or ending with the frame that shows. */
export function workAreaFrom(comp: Timed, side: 'start' | 'end', time: number): [number, number] {
  const { fps, duration, workArea } = comp
  const here = Math.min(quantizeTicks(Math.max(0, time), fps), duration - 1)
  const next = Math.min(duration, frameToTicks(ticksToFrame(here, fps) + 1, fps))
  const [start, end] = [workArea?.[0] ?? 0, playRangeEnd(comp)]
  // An area that would end before it begins gives way to the other end of the composition.
  if (side === 'start') return [here, end > here ? end : duration]
  return [start < next ? start : 0, next]
}
