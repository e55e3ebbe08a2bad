import { useEditor } from '@/ui/editor/state'
import { holdPointer } from '@/ui/shell/kit'

/** Follows a pressed pointer, all of it one step of undo however long it takes; Escape takes that back. */
export function useHeldStep(label?: string): typeof holdPointer {
  const { beginGesture } = useEditor()
  return (pressed, move, end, element) => {
    const step = beginGesture(label)
    const finish = (isGivenUp: boolean) => {
      step[isGivenUp ? 'cancel' : 'end']()
      end?.(isGivenUp)
    }
    holdPointer(pressed, move, finish, element)
  }
}
