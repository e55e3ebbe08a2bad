import { type MouseEvent, useState } from 'react'
import { keyOf } from '@/ui/settings'
import { ContextMenu } from '@/ui/shell/kit'
import { gapUnder } from '../lanePress'
import type { Stage } from '../stage'

/** The menu of the empty stretch between two clips. */
export function useGapMenu(stage: Stage) {
  const [at, setAt] = useState<{ x: number; y: number; trackId: string; time: number } | null>(null)
  const open = (event: MouseEvent) => {
    const gap = gapUnder(stage, event)
    if (!gap) return
    event.preventDefault()
    stage.editor.dispatch({ type: 'SELECT_GAP', payload: gap })
    setAt({ ...gap, x: event.clientX, y: event.clientY })
  }
  const menu = at && (
    <ContextMenu
      at={at}
      label="Lücke"
      onClose={() => setAt(null)}
      entries={[
        {
          label: 'Lücke schließen',
          icon: 'delete_sweep',
          hint: keyOf('edit.delete'),
          onSelect: () =>
            stage.editor.dispatch({ type: 'CLOSE_GAP', payload: { trackId: at.trackId, time: at.time } }),
        },
      ]}
    />
  )
  return { open, menu }
}
