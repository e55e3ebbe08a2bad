import { type DragEvent, useState } from 'react'
import type { TimelineTrack } from '@/common/project'
import { useEditorSelector } from '@/ui/editor/state'
import { cx } from '@/ui/shell/kit'
import { carries, carriesFiles } from '../drops/carries'
import { dropOnLane, PANCAKE_TYPE } from '../drops/lane-drop'
import { useStage } from '../stage'

const REORDER_TYPE = 'text/track-index'

/** Lets a lane take what is dragged over it, and tells where a clip of the source timeline would land. */
export function useLaneDrop(track: TimelineTrack) {
  const stage = useStage()
  const [indicatorX, setIndicatorX] = useState<number | null>(null)
  const takesDrops = !track.locked && !track.isMainAudioTrack

  const isForLane = ({ dataTransfer }: DragEvent) =>
    takesDrops &&
    !carries(dataTransfer, REORDER_TYPE) &&
    !carriesFiles(dataTransfer) &&
    !(stage.secondary && carries(dataTransfer, PANCAKE_TYPE))
  const clear = (lane: HTMLElement) => {
    delete lane.dataset.target
    setIndicatorX(null)
  }

  const handlers = {
    onDragOver(event: DragEvent<HTMLElement>) {
      if (!isForLane(event)) return
      event.preventDefault()
      event.stopPropagation()
      event.dataTransfer.dropEffect = 'copy'
      event.currentTarget.dataset.target = ''
      if (!stage.secondary && carries(event.dataTransfer, PANCAKE_TYPE)) {
        setIndicatorX(event.clientX - event.currentTarget.getBoundingClientRect().left)
      }
    },
    onDragLeave(event: DragEvent<HTMLElement>) {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) clear(event.currentTarget)
    },
    onDrop(event: DragEvent<HTMLElement>) {
      clear(event.currentTarget)
      if (!isForLane(event)) return
      event.preventDefault()
      event.stopPropagation()
      dropOnLane(stage, event.dataTransfer, track.id, stage.timeAt(event.clientX))
    },
  }
  return { handlers, indicatorX }
}

export function PancakeIndicator({ x }: { x: number }) {
  const isInsert = useEditorSelector((state) => state.editMode === 'insert')
  return (
    <div
      style={{ left: x }}
      className={cx(
        'pointer-events-none absolute inset-y-0 z-10 w-0.5',
        isInsert ? 'bg-accent' : 'bg-warning',
      )}
    >
      <span
        className={cx(
          'absolute top-0 left-0 rounded-r px-1 text-[9px] font-semibold',
          isInsert ? 'bg-accent text-on-accent' : 'bg-warning text-surface',
        )}
      >
        {isInsert ? 'INSERT' : 'OVERWRITE'}
      </span>
    </div>
  )
}
