import { type FrameRate, type GraphicLeaf, resolvedKeys } from '@/common/graphics'
import { snapTicksToFrame } from '@/common/time'

interface KeyAt {
  id: string
  /** Ticks of the frame that the key counts for. */
  t: number
}

interface KeyNeighbours {
  previous: KeyAt | null
  current: KeyAt | null
  next: KeyAt | null
}

/** The keys around a time, in whole frames. */
export function keyNeighbours(leaf: Pick<GraphicLeaf, 'keys'>, time: number, fps: FrameRate): KeyNeighbours {
  const now = snapTicksToFrame(time, fps)
  const found: KeyNeighbours = { previous: null, current: null, next: null }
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
