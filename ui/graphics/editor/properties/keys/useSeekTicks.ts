/*
 * Turns a time in ticks into a seek of the playhead: first held between 0 and the last frame, then
 * snapped to a frame, then converted to seconds.
 */
import { useCallback } from 'react'
import { clamp } from '@/common/basics'
import { type GraphicCompBody, lastFrameTick } from '@/common/graphics'
import { snapTicksToFrame, ticksToSeconds } from '@/common/time'
import { usePlayheadContext } from '@/ui/editor/state'

type Timed = Pick<GraphicCompBody, 'fps' | 'duration'>

/** Puts the playhead onto a frame of the composition. */
export function useSeekTicks(comp: Timed | null): (ticks: number) => void {
  const playhead = usePlayheadContext()
  // Taken apart so that the callback depends on plain numbers and stays the same when an equal
  // `fps` object is passed.
  const { num, den } = comp?.fps ?? { num: 30, den: 1 }
  const duration = comp?.duration ?? 0
  return useCallback(
    (ticks) => {
      const fps = { num, den }
      const inside = clamp(ticks, 0, lastFrameTick({ duration, fps }))
      playhead.seek(ticksToSeconds(snapTicksToFrame(inside, fps)))
    },
    [playhead, num, den, duration],
  )
}
