import type { MouseEvent } from 'react'
import { keyOf } from '@/ui/settings'
import { useContextMenu } from '@/ui/shell/kit'
import { gapUnder } from '../lanePress'
import type { Stage } from '../stage'

/** The menu of the empty stretch between two clips. */
export function useGapMenu(stage: Stage) {
  const { open, menu } = useContextMenu(
    (payload: { trackId: string; time: number }) => [
      {
        label: 'Lücke schließen',
        icon: 'delete_sweep',
        hint: keyOf('edit.delete'),
        onSelect: () => stage.editor.dispatch({ type: 'CLOSE_GAP', payload }),
      },
    ],
    { label: 'Lücke' },
  )
  const openAt = (event: MouseEvent) => {
    const gap = gapUnder(stage, event)
    if (!gap) return
    stage.editor.dispatch({ type: 'SELECT_GAP', payload: gap })
    open(event, gap)
  }
  return { open: openAt, menu }
}
