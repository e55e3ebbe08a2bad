import type { DragEvent } from 'react'

/** What a place that takes drops says while something is held over it. Browsers refuse quick drops when only the second of these answers. */
export const whileHeld = <Handler>(hold: Handler) => ({ onDragEnter: hold, onDragOver: hold })

/** Once what is dragged has left a place with all that lies in it. */
export const onceLeft = (leave: (place: HTMLElement) => void) => ({
  onDragLeave({ currentTarget, relatedTarget }: DragEvent<HTMLElement>) {
    if (!currentTarget.contains(relatedTarget as Node | null)) leave(currentTarget)
  },
})
