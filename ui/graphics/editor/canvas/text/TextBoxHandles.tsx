/*
 * Shows the frame of a text layer with eight handles and turns a drag on one of them into resize
 * commands. The frame is drawn from the evaluated layer, while the commands are built from the
 * layer in the composition as it was at the press. Each move computes the size anew from that
 * state and the current pointer, under a coalesce key shared by the drag.
 */
import type { PointerEvent as ReactPointerEvent } from 'react'
import { findLayer, mat3TransformPoint, type Vec2 } from '@/common/graphics'
import { snapTicksToFrame } from '@/common/time'
import { consume } from '@/ui/shell/kit'
import { trackRealDrag } from '../../editing'
import { resizeCursor } from '../gizmo/handles'
import { useStage } from '../stage'
import { type BoxHandle, textBoxResizeCommands } from './boxResize'

const SIDES = [-1, 0, 1] as const
/**
 * The middle [0, 0] is dropped, as it would resize nothing.
 */
const HANDLES: readonly BoxHandle[] = SIDES.flatMap((y) => SIDES.map((x): BoxHandle => [x, y])).filter(
  ([x, y]) => x !== 0 || y !== 0,
)
/**
 * In order around the frame; row by row, as in HANDLES, the polygon would cross itself.
 */
const CORNERS: readonly BoxHandle[] = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
]

export function TextBoxHandles({ layerId }: { layerId: string }) {
  const { comp, compId, frame, time, toComp, toScreen, run, gestures } = useStage()
  const layer = findLayer(comp, layerId)
  const shown = frame.layers.find(({ id }) => id === layerId)
  // A text without a box has no frame to resize and gets no handles.
  const box = shown?.source.kind === 'text' ? shown.source.doc.box : undefined
  if (!layer || !shown || !box || layer.switches.locked) return null
  // The box is centred on the origin of the layer: at a width of 200, x = 1 is 100 to the right of
  // it.
  const at = ([x, y]: BoxHandle) =>
    toScreen(mat3TransformPoint(shown.world, [(x * box.w) / 2, (y * box.h) / 2]))
  const middle: Vec2 = at([0, 0])

  const press = (event: ReactPointerEvent, handle: BoxHandle) => {
    if (event.button !== 0) return
    consume(event)
    const start = { compId, comp, layer, box: { ...box }, t: snapTicksToFrame(time, comp.fps), handle }
    trackRealDrag(
      event,
      () => gestures.begin('textbox'),
      (move, coalesceKey) => {
        for (const { id, params } of textBoxResizeCommands({ ...start, pointer: toComp(move) }))
          run(id, params, { coalesceKey })
      },
    )
  }

  return (
    <div className="pointer-events-none absolute inset-0 z-20">
      <svg aria-hidden="true" className="absolute inset-0 h-full w-full overflow-visible">
        <polygon
          points={CORNERS.map((corner) => at(corner).join(',')).join(' ')}
          strokeDasharray="4 3"
          className="fill-none stroke-accent"
        />
      </svg>
      {HANDLES.map((handle) => {
        // This is the centre of the handle. The 5 taken off below is half of size-2.5, which is 10
        // pixels at the default spacing and font size.
        const [x, y] = at(handle)
        return (
          <div
            key={handle.join()}
            role="application"
            aria-label="Textrahmen"
            title="Textrahmen"
            data-text-box-handle={handle.join()}
            className="pointer-events-auto absolute size-2.5 border border-accent bg-text"
            style={{ left: x - 5, top: y - 5, cursor: resizeCursor(middle, [x, y]) }}
            // The press must not take the focus from a text that is being written.
            onMouseDown={(event) => event.preventDefault()}
            onPointerDown={(event) => press(event, handle)}
          />
        )
      })}
    </div>
  )
}
