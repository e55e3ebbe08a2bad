import { type DragEvent, useState } from 'react'
import { isMainTrack, type TimelineTrack } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { useEditorSelector } from '@/ui/editor/state'
import { consume, cx, onceLeft, whileHeld } from '@/ui/shell/kit'
import { carries, carriesFiles } from '../drops/carries'
import { dropOnLane, PANCAKE_TYPE } from '../drops/laneDrop'
import { landingOfMedium } from '../drops/placeMedia'
import { HEADER_WIDTH } from '../geometry'
import { type Landing, tooltipAt } from '../gestures/drag'
import { useStage } from '../stage'

/** Drops go to half seconds; what lands further away found its place taken. */
const SNAPS_WITHIN = 0.5
const REORDER_TYPE = 'text/track-index'

/** Lets a lane take what is dragged over it, and tells where a clip of the source timeline would land. */
export function useLaneDrop(track: TimelineTrack) {
  const stage = useStage()
  const [indicatorX, setIndicatorX] = useState<number | null>(null)
  // Of the source timeline clips are taken.
  const takesDrops = !track.locked && !stage.secondary

  const isForLane = ({ dataTransfer, target }: DragEvent) =>
    takesDrops &&
    (stage.draggedMedium || !(target as Element).closest('[data-header]')) &&
    !carries(dataTransfer, REORDER_TYPE) &&
    !carriesFiles(dataTransfer)
  /** Media dropped a little too far to the left, on the header, go to where the visible lane begins. */
  const timeAt = ({ clientX }: DragEvent) =>
    Math.max(stage.frameAt(clientX), (stage.area?.scrollLeft ?? 0) / stage.editor.zoom.pxPerSec)
  const clear = (lane: HTMLElement) => {
    delete lane.dataset.target
    setIndicatorX(null)
    showLanding(null)
  }
  const showLanding = (landing: Landing | null, held?: DragEvent) => {
    const isElsewhere = landing && held && Math.abs(landing.start - timeAt(held)) > SNAPS_WITHIN
    const tooltip = landing &&
      held && {
        ...tooltipAt(held),
        text: formatTimecode(landing.start, stage.editor.getState().fps),
        detail: isElsewhere ? 'am Ende der Spur' : undefined,
      }
    stage.dragView.set((view) => ({ ...view, landing, tooltip: tooltip || null }))
  }

  const hold = (event: DragEvent<HTMLElement>) => {
    if (!isForLane(event)) return
    consume(event)
    event.dataTransfer.dropEffect = 'copy'
    event.currentTarget.dataset.target = ''
    if (carries(event.dataTransfer, PANCAKE_TYPE)) {
      setIndicatorX(event.clientX - event.currentTarget.getBoundingClientRect().left - HEADER_WIDTH)
    }
    const { draggedMedium, editor } = stage
    if (draggedMedium) {
      showLanding(landingOfMedium(editor.getState(), draggedMedium, track.id, timeAt(event)), event)
    }
  }

  const handlers = {
    ...whileHeld(hold),
    ...onceLeft(clear),
    onDrop(event: DragEvent<HTMLElement>) {
      clear(event.currentTarget)
      if (!isForLane(event)) return
      consume(event)
      dropOnLane(stage, event.dataTransfer, track.id, timeAt(event))
    },
  }
  return { handlers, indicatorX }
}

/** The free room below the tracks: films go on with the film from there, sounds get a track below. */
export function useFreeAreaDrop() {
  const stage = useStage()
  const laneFor = ({ target }: DragEvent) => {
    const { draggedMedium, secondary } = stage
    if (!draggedMedium || secondary || (target as Element).closest('.timeline-row')) return undefined
    const isUsual = (track: TimelineTrack) =>
      draggedMedium.type === 'audio' ? track.isMainAudioTrack : isMainTrack(track)
    // Clips that were put together have neither of them in their composition.
    const lane = stage.tracks().find(isUsual) ?? stage.tracks().findLast(({ type }) => type === 'video')
    return lane?.locked ? undefined : lane
  }
  const hold = (event: DragEvent) => {
    if (!laneFor(event)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
  }
  return {
    ...whileHeld(hold),
    onDrop(event: DragEvent) {
      const lane = laneFor(event)
      if (!lane) return
      consume(event)
      dropOnLane(stage, event.dataTransfer, lane.id, stage.frameAt(event.clientX))
    },
  }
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
