import { useEffect, useMemo, useRef } from 'react'
import type { Gesture } from '@/common/editing'

/** One drag as one edit: let go of, it stays; broken off, it is taken back. */
export function useEditDrag<Drag extends { edit: Gesture }>() {
  const drag = useRef<Drag | null>(null)
  // Playback may begin in the middle of a drag.
  useEffect(() => () => drag.current?.edit.end(), [])
  const ends = useMemo(() => {
    const ending = (how: 'end' | 'cancel') => () => {
      drag.current?.edit[how]()
      drag.current = null
    }
    return { onPointerUp: ending('end'), onPointerCancel: ending('cancel') }
  }, [])
  return { drag, ends }
}
