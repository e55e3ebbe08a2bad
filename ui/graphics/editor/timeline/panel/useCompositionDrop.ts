/*
 * Lets the panel take a dragged composition and reports through `isOver` whether one hovers above
 * it. The drop first asks `can` and then runs the command with the same params.
 */
import { type DragEvent, useState } from 'react'
import { onceLeft, whileHeld } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { droppedComposition, hasComposition } from '../../view'
import type { TimelineDesk } from '../desk'

/** A composition that is dropped on the panel becomes a layer of the one that shows. */
export function useCompositionDrop({ compId, run, can }: Pick<TimelineDesk, 'compId' | 'run' | 'can'>) {
  const [isOver, setOver] = useState(false)
  const handlers = {
    ...whileHeld((event: DragEvent) => {
      if (!hasComposition(event.dataTransfer)) return
      // Without this the browser refuses the drop. Drags without a composition return before it
      // and stay unclaimed.
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
      setOver(true)
    }),
    ...onceLeft(() => setOver(false)),
    onDrop(event: DragEvent) {
      setOver(false)
      const sourceCompId = droppedComposition(event.dataTransfer)
      if (!sourceCompId) return
      event.preventDefault()
      const params = { compId, sourceCompId }
      const verdict = can('layer.new.precomp', params)
      // Anything but true is a refusal; its text is shown if it has one, else the general
      // sentence.
      if (verdict !== true) {
        globalToast.info(verdict || 'Diese Komposition lässt sich hier nicht einfügen.')
        return
      }
      run('layer.new.precomp', params)
    },
  }
  return { isOver, handlers }
}
