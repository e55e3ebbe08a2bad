import { clamp } from '@/common/basics'
import { editTime } from '@/common/editing'
import { timelineEnd } from '@/common/timeline'
import { useEditorSelector } from '@/ui/editor/state'
import { followPointer } from '../pointerDrag'
import { useStage } from '../stage'
import { EditTransaction } from '../transaction'

const SHORTEST = 0.1

/** The area after one of its ends, or the whole of it, was dragged by some seconds: between pictures a cut would flash. */
export function draggedWorkArea(
  film: Parameters<typeof editTime>[0],
  area: { in: number; out: number },
  part: 'in' | 'out' | 'body',
  delta: number,
  end: number,
): Partial<{ workAreaIn: number; workAreaOut: number }> {
  const at = (time: number) => editTime(film, time)
  if (part === 'in') return { workAreaIn: at(clamp(area.in + delta, 0, area.out - SHORTEST)) }
  if (part === 'out')
    return { workAreaOut: at(Math.max(area.in + SHORTEST, Math.min(end, area.out + delta))) }
  const length = area.out - area.in
  const start = Math.max(0, Math.min(area.in + delta, end - length))
  return { workAreaIn: at(start), workAreaOut: at(start + length) }
}

export function WorkAreaBar({ pxPerSec }: { pxPerSec: number }) {
  const stage = useStage()
  const { editor } = stage
  const enabled = useEditorSelector((state) => state.workAreaEnabled)
  const start = useEditorSelector((state) => state.workAreaIn)
  const stored = useEditorSelector((state) => state.workAreaOut)
  const end = useEditorSelector((state) => timelineEnd(state.tracks))
  if (!enabled) return null
  const out = stored ?? end

  const press = (part: 'in' | 'out' | 'body') => (event: React.PointerEvent) => {
    event.stopPropagation()
    const edits = new EditTransaction(editor)
    const from = stage.timeAt(event.clientX)
    followPointer(event, {
      edits,
      move({ clientX }) {
        edits.begin()
        const delta = stage.timeAt(clientX) - from
        const area = draggedWorkArea(editor.getState(), { in: start, out }, part, delta, end)
        editor.dispatch({ type: 'SET_WORK_AREA', payload: area })
      },
      end(hasMoved) {
        // A click on the bar means the ruler beneath it.
        if (!hasMoved) editor.playhead.seek(clamp(stage.frameAt(event.clientX), 0, end))
      },
    })
  }

  return (
    <div
      title="Arbeitsbereich"
      onPointerDown={press('body')}
      style={{ left: start * pxPerSec, width: Math.max(0, out - start) * pxPerSec }}
      className="absolute top-0 z-20 h-2 cursor-grab bg-accent/35"
    >
      <span
        onPointerDown={press('in')}
        className="absolute inset-y-0 left-0 w-1.5 cursor-ew-resize bg-accent"
      />
      <span
        onPointerDown={press('out')}
        className="absolute inset-y-0 right-0 w-1.5 cursor-ew-resize bg-accent"
      />
    </div>
  )
}
