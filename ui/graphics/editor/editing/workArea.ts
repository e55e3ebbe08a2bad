import type { GraphicCompBody } from '@/common/graphics'
import { frameToTicks, quantizeTicks, secondsToTicks, ticksToFrame } from '@/common/time'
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

/** A longer or shorter composition; an area that was all of it stays all of it. */
export function withDuration(comp: Timed, seconds: number): Pick<GraphicCompBody, 'duration' | 'workArea'> {
  const { fps, duration: before, workArea } = comp
  const frames = Math.max(1, ticksToFrame(secondsToTicks(seconds) + 1000, fps))
  const duration = frameToTicks(frames, fps)
  const [start, end] = [workArea?.[0] ?? 0, playRangeEnd(comp)]
  const isWhole = start === 0 && end >= before
  const kept: [number, number] = [start, Math.min(end, duration)]
  return { duration, workArea: isWhole || start >= kept[1] ? [0, duration] : kept }
}
