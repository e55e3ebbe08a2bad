import { type FrameRate, type GraphicLeaf, resolvedKeys } from '@/common/graphics'
import { snapTicksToFrame } from '@/common/time'

/** The keys around a time, each with the ticks of the frame that it counts for. */
export function keyNeighbours(leaf: Pick<GraphicLeaf, 'keys'>, time: number, fps: FrameRate) {
  const now = snapTicksToFrame(time, fps)
  const found: Record<'previous' | 'current' | 'next', { id: string; t: number } | null> = {
    previous: null,
    current: null,
    next: null,
  }
  for (const { id, t } of resolvedKeys(leaf)) {
    const at = { id, t: snapTicksToFrame(t, fps) }
    if (at.t < now) found.previous = at
    else if (at.t === now) found.current ??= at
    else {
      found.next = at
      break
    }
  }
  return found
}
