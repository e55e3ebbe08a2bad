import type { FocusEvent, PointerEvent } from 'react'

/**
 * For a group that is walked through with the arrows: whoever came by keyboard does, a click leaves the arrows to what
 * the window does with them.
 */
export const leavesKeysAfterClick = {
  onPointerDown: ({ currentTarget }: PointerEvent<HTMLElement>) =>
    currentTarget.setAttribute('data-clicked', ''),
  onBlur: ({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) => {
    if (!currentTarget.contains(relatedTarget)) currentTarget.removeAttribute('data-clicked')
  },
}
