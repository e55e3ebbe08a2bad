import { useContext } from 'react'
import { holdPointer, TrialContext } from '@/ui/shell/kit'

/** Follows a pressed pointer, all of it one step of undo however long it takes; Escape takes that back. */
export function useHeldStep(label?: string): typeof holdPointer {
  const begin = useContext(TrialContext)
  return (pressed, move, end, element) => {
    const step = begin?.(label)
    const finish = (isGivenUp: boolean) => {
      end?.(isGivenUp)
      step?.[isGivenUp ? 'cancel' : 'end']()
    }
    holdPointer(pressed, move, finish, element)
  }
}
