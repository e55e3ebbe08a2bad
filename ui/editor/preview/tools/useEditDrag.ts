import { type PointerEvent, useEffect, useMemo, useRef } from 'react'
import type { Gesture } from '@/common/editing'
import { isStill, type Spot } from '@/ui/shell/kit'

/** One drag as one edit: let go of, it stays; broken off, it is taken back. A click that trembles drags nothing. */
export function useEditDrag<Drag extends { edit: Gesture }>() {
  const drag = useRef<Drag | null>(null)
  // Playback may begin in the middle of a drag.
  useEffect(() => () => drag.current?.edit.end(), [])
  const ends = useMemo(() => {
    const ending = (how: 'end' | 'cancel') => () => {
      drag.current?.edit[how]()
      drag.current = null
    }
    let pressed: Spot | null = null
    return {
      onPointerDownCapture({ clientX, clientY }: PointerEvent) {
        pressed = { clientX, clientY }
      },
      onPointerMoveCapture(event: PointerEvent) {
        if (pressed && isStill(pressed, event)) event.stopPropagation()
        else pressed = null
      },
      onPointerUp: ending('end'),
      onPointerCancel: ending('cancel'),
    }
  }, [])
  return { drag, ends }
}
