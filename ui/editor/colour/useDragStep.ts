import { useEffect, useMemo, useRef } from 'react'
import type { Gesture } from '@/common/editing'
import { useEditor } from '@/ui/editor/state'

/** Everything from press to release is one step of undo, however long it takes. */
export function useDragStep(label: string) {
  const { beginGesture } = useEditor()
  const held = useRef<Gesture | null>(null)
  const step = useMemo(
    () => ({
      begin() {
        held.current = beginGesture(label)
      },
      end(isGivenUp = false) {
        held.current?.[isGivenUp ? 'cancel' : 'end']()
        held.current = null
      },
    }),
    [beginGesture, label],
  )
  useEffect(() => () => step.end(), [step])
  return step
}
