/*
 * Moves, scales and turns the selected clip's ready-made mask with a frame and grips on the
 * picture. A press notes the handle, the place and the transform at the playhead; each move
 * derives a whole new transform from these, so rounding never adds up over a drag. The result is
 * written into the clip's mask props and comes back through them as the new frame. Places are in
 * pixels of the clip's frame, while the stored x and y count half widths and half heights from its
 * middle.
 */
import { type PointerEvent, useRef } from 'react'
import { actionWith, type Gesture } from '@/common/editing'
import type { Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor } from '@/ui/editor/state'
import { maskAtTime, type ShapeMask, type ShapeMaskTransform, shapeMaskOf } from '@/ui/render/masks'
import { CanvasDrawing, type CanvasView } from '../CanvasDrawing'
import { useChosenClip } from '../handwork/HandTool'
import { SelectionFrame, SelectionGrips } from '../SelectionOverlay'
import { useDrawnBox } from '../useDrawnBox'
import { useEditDrag } from '../useEditDrag'
import { frameSpace } from './frameSpace'

/** The ready-made mask of the selected clip, while the inspector shows it. */
export function ShapeMaskTool({ clips, ...view }: CanvasView & { clips: readonly ActiveClip[] }) {
  const clip = useChosenClip(clips, (state) => state.maskEditingActive && state.toolMode === 'select')
  // The mask as it is at the playhead, keyframes included; this is what the frame shows and what a
  // drag starts from.
  const mask = clip && maskAtTime(shapeMaskOf(clip.props), clip.keyframes, clip.timelineClipTime)
  return clip && mask?.enabled && mask.type !== 'custom' ? (
    <ShapeMaskSurface key={clip.id} {...view} clip={clip} mask={mask} />
  ) : null
}

type Handle = 'drag' | 'resize' | 'rotate'

interface Drag {
  handle: Handle
  from: Point
  start: ShapeMaskTransform
  edit: Gesture
}

const rounded = (value: number, step: number) => Math.round(value / step) * step
const SNAP_DEGREES = 15

function ShapeMaskSurface({ clip, mask, ...view }: CanvasView & { clip: ActiveClip; mask: ShapeMask }) {
  const { canvas, scale } = view
  const { beginGesture, dispatch } = useEditor()
  const drawing = useRef<SVGSVGElement>(null)
  const { drag, ends } = useEditDrag<Drag>()
  const box = useDrawnBox(clip)
  if (!box) return null
  const space = frameSpace(box, canvas, scale)
  const { width, height } = canvas
  // From stored offset to pixels: x of -1 is the left edge, 0 the middle and 1 the right edge. On
  // a width of 1920, 0.5 gives 960 * 1.5 = 1440.
  const placeOf = ({ x, y }: ShapeMaskTransform) => ({ x: (width / 2) * (1 + x), y: (height / 2) * (1 + y) })

  function press(event: PointerEvent, handle: Handle) {
    if (event.button !== 0) return
    // The grips lie inside the group that starts a plain drag; without this a press on a grip
    // would reach the group as well and be overwritten by 'drag'.
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    const from = space.at(drawing.current!, event)
    drag.current = { handle, from, start: mask.transform, edit: beginGesture('Maske') }
  }
  function transformAt({ handle, from, start }: Drag, to: Point, snaps: boolean): ShapeMaskTransform {
    const middle = placeOf(start)
    if (handle === 'drag') {
      // Pixels back to half widths: 96 pixels on a width of 1920 are 0.1.
      const x = start.x + (to.x - from.x) / (width / 2)
      const y = start.y + (to.y - from.y) / (height / 2)
      return { ...start, x: rounded(x, 0.001), y: rounded(y, 0.001) }
    }
    if (handle === 'resize') {
      const away = (point: Point) => Math.hypot(point.x - middle.x, point.y - middle.y)
      // The scale grows with the distance from the middle: gripped 200 pixels away and pulled to
      // 300, a scale of 1 becomes 1.5. A grip right on the middle would divide by zero, hence the
      // 1.
      const grown = (start.scale * away(to)) / (away(from) || 1)
      // The lower limit keeps the mask from shrinking to nothing, which would leave no frame to
      // grip.
      return { ...start, scale: Math.max(0.01, rounded(grown, 0.001)) }
    }
    // Only the difference of two angles counts, so it doesn't matter where the grip sits. With
    // Shift the resulting rotation snaps, not the change: 10 degrees turned by 37 is 47 and
    // becomes 45.
    const angle = (point: Point) => (Math.atan2(point.y - middle.y, point.x - middle.x) * 180) / Math.PI
    return {
      ...start,
      rotation: rounded(start.rotation + angle(to) - angle(from), snaps ? SNAP_DEGREES : 0.1),
    }
  }
  function move(event: PointerEvent) {
    if (!drag.current) return
    const transform = transformAt(drag.current, space.at(drawing.current!, event), event.shiftKey)
    // Starts from the stored mask, not the one at the playhead, so that values animated elsewhere
    // in the mask aren't written down as fixed ones.
    const stored = shapeMaskOf(clip.props)
    dispatch(
      actionWith('UPDATE_CLIP_PROPS_BATCH', { clipId: clip.id, props: { mask: { ...stored, transform } } }),
    )
  }

  const { x, y } = placeOf(mask.transform)
  const share = mask.transform.scale
  // Shift first, then turn, so the frame turns about the mask's own middle; the other way round
  // the shift would be turned as well.
  const matrix = box.matrix.translate(x - width / 2, y - height / 2).rotate(mask.transform.rotation)
  const selection = {
    box: { width: width * share, height: height * share, matrix },
    unit: 1 / scale,
    isText: false,
  }
  return (
    <CanvasDrawing ref={drawing} {...view} className="z-30">
      <g
        data-testid="shape-mask-tool"
        className="[--color-accent:var(--color-warning)]"
        onPointerDown={(event) => press(event, 'drag')}
        onPointerMove={move}
        {...ends}
      >
        <SelectionFrame {...selection} />
        <SelectionGrips
          {...selection}
          top={Number.POSITIVE_INFINITY}
          onGrip={(handle, event) => press(event, handle === 'rotate' ? 'rotate' : 'resize')}
        />
      </g>
    </CanvasDrawing>
  )
}
