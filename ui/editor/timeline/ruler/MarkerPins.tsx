/*
 * Draws the markers twice: as pins in the ruler, which can be used, and as thin lines through the
 * rows, which ignore the pointer. Both skip markers outside the visible window. A press on a pin
 * goes to followPointer together with an EditTransaction: moving dispatches new times, while a
 * release without movement seeks the playhead to the marker. The id of the marker being edited is
 * held above the pins, so that one MarkerEditor at most is open.
 */
import { useState } from 'react'
import { markerColor } from '@/common/markers'
import type { Marker } from '@/common/project'
import { useEditorSelector } from '@/ui/editor/state'
import { Emoji } from '@/ui/shell/fonts'
import { alone, cx, PlainButton } from '@/ui/shell/kit'
import { HEADER_WIDTH, type ViewWindow } from '../geometry'
import { followPointer } from '../pointerDrag'
import { useStage } from '../stage'
import { EditTransaction } from '../transaction'
import { MarkerEditor } from './MarkerEditor'

/**
 * A chapter labelled Intro at 12.5 seconds reads "📖 Intro (12.50s)". An empty label becomes
 * "Marker", and the category is appended in brackets unless it is missing or 'default'.
 */
function markerTitle({ isChapter, label, time, category }: Marker): string {
  const suffix = category && category !== 'default' ? ` [${category}]` : ''
  return `${isChapter ? '📖 ' : ''}${label || 'Marker'} (${time.toFixed(2)}s)${suffix}`
}

interface Props {
  pxPerSec: number
  view: ViewWindow
}

export function MarkerPins({ pxPerSec, view }: Props) {
  const markers = useEditorSelector((state) => state.markers)
  const [editedId, setEditedId] = useState<string | null>(null)
  // Looked up anew with each render, so the box shows the current values and goes away once the
  // marker is removed. The search covers the markers outside the view too, so scrolling the pin
  // out of sight does not close the box.
  const edited = markers.find((marker) => marker.id === editedId)
  return (
    <>
      {markers
        .filter(({ time }) => time * pxPerSec >= view.left && time * pxPerSec <= view.right)
        .map((marker) => (
          <MarkerPin
            key={marker.id}
            marker={marker}
            x={marker.time * pxPerSec}
            showLabel={!edited}
            onEdit={() => setEditedId(marker.id)}
          />
        ))}
      {edited && (
        <MarkerEditor marker={edited} x={edited.time * pxPerSec} onClose={() => setEditedId(null)} />
      )}
    </>
  )
}

/** The markers' lines through the rows. */
export function MarkerLines({ pxPerSec, view }: Props) {
  const markers = useEditorSelector((state) => state.markers)
  // Unlike the pins, the lines are offset by HEADER_WIDTH: at 50 pixels per second a marker at 2
  // seconds has its pin at 100 and its line at HEADER_WIDTH + 100.
  return markers
    .filter(({ time }) => time * pxPerSec >= view.left && time * pxPerSec <= view.right)
    .map((marker) => (
      <div
        key={marker.id}
        style={{ left: HEADER_WIDTH + marker.time * pxPerSec, background: markerColor(marker) }}
        className="pointer-events-none absolute inset-y-0 z-[14] w-px opacity-25"
      />
    ))
}

interface PinProps {
  marker: Marker
  x: number
  showLabel: boolean
  onEdit(): void
}

function MarkerPin({ marker, x, showLabel, onEdit }: PinProps) {
  const stage = useStage()
  const [dragged, setDragged] = useState(false)
  const color = markerColor(marker)
  const title = markerTitle(marker)
  const remove = () => stage.editor.dispatch({ type: 'REMOVE_MARKER', payload: { markerId: marker.id } })

  const press = (event: React.PointerEvent) => {
    // Without this the press would also reach the ruler's own onPointerDown and start a scrub.
    event.stopPropagation()
    const edits = new EditTransaction(stage.editor)
    followPointer(event, {
      edits,
      move({ clientX }) {
        setDragged(true)
        // Begun with a move and not with the press, so that a plain click opens no transaction.
        edits.begin()
        // A pointer dragged to before the start leaves the marker at 0.
        stage.editor.dispatch({
          type: 'UPDATE_MARKER',
          payload: { markerId: marker.id, updates: { time: Math.max(0, stage.frameAt(clientX)) } },
        })
      },
      // Runs after a release and after Escape alike, so the highlight cannot outlast the drag.
      leave: () => setDragged(false),
      end(hasMoved) {
        // No move was dispatched in this case, so the time known at the press still holds.
        if (!hasMoved) stage.editor.playhead.seek(marker.time)
      },
    })
  }

  return (
    <div
      style={{ left: x, '--pin': color } as React.CSSProperties}
      className="group/pin absolute inset-y-0 z-[21]"
    >
      <PlainButton
        label={title}
        // The selected clips would go with it.
        data-owns-keys="Enter F2 Delete Backspace"
        onPointerDown={press}
        onDoubleClick={alone(onEdit)}
        onContextMenu={alone(remove)}
        onKeyDown={(event) => {
          if (event.key === 'Enter') stage.editor.playhead.seek(marker.time)
          if (event.key === 'F2') onEdit()
          if (event.key === 'Delete' || event.key === 'Backspace') alone(remove)(event)
        }}
        className={cx(
          'absolute top-0 -left-[5px] h-3 w-2.5 bg-(--pin) opacity-90 [clip-path:polygon(0_0,100%_0,100%_67%,50%_100%,0_67%)]',
          dragged && 'z-20 opacity-100 brightness-125',
        )}
      />
      {showLabel && marker.label && (
        <span className="pointer-events-none absolute bottom-full -translate-x-1/2 text-[9px] whitespace-nowrap text-(--pin) opacity-0 group-hover/pin:opacity-100">
          {marker.isChapter && (
            <>
              <Emoji of="📖" />{' '}
            </>
          )}
          {marker.label}
        </span>
      )}
    </div>
  )
}
