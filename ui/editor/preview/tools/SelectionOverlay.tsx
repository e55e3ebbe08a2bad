import type { PointerEvent, SVGProps } from 'react'
import type { Point } from '@/common/project'
import { type DrawnBox, onCanvas } from './boxes'
import { listOf } from './CanvasDrawing'
import type { Handle } from './gestures'

interface Grip {
  handle: Exclude<Handle, 'rotate'>
  /** In halves of the box: −1 is the left or upper edge, 1 the right or lower one. */
  at: [x: number, y: number]
  /** Screen pixels. */
  size: [width: number, height: number]
  cursor: string
}

export const CORNERS: Grip[] = [
  { handle: 'tl', at: [-1, -1], size: [10, 10], cursor: 'nwse-resize' },
  { handle: 'tr', at: [1, -1], size: [10, 10], cursor: 'nesw-resize' },
  { handle: 'br', at: [1, 1], size: [10, 10], cursor: 'nwse-resize' },
  { handle: 'bl', at: [-1, 1], size: [10, 10], cursor: 'nesw-resize' },
]
export const EDGES: Grip[] = [
  { handle: 'tm', at: [0, -1], size: [16, 6], cursor: 'ns-resize' },
  { handle: 'bm', at: [0, 1], size: [16, 6], cursor: 'ns-resize' },
  { handle: 'ml', at: [-1, 0], size: [6, 16], cursor: 'ew-resize' },
  { handle: 'mr', at: [1, 0], size: [6, 16], cursor: 'ew-resize' },
]
const SIDES = EDGES.slice(2)

const STEM = 30
/** Long enough to stand below the monitor's title bar. */
const INNER_STEM = 54
/** Screen pixels between a text and its frame, so that the handles leave the letters free. */
const TEXT_ROOM = 7
/** Around a handle a press still means it. */
const REACH = 4

interface GripMarkProps extends SVGProps<SVGRectElement> {
  grip: Grip
  /** On the canvas. */
  place: Point
  /** Degrees. */
  angle: number
  /** Canvas pixels that show as one on the screen. */
  unit: number
}

/** What a frame is pulled by. */
export function GripMark({ grip, place, angle, unit, className, ...others }: GripMarkProps) {
  const [width, height] = grip.size
  return (
    <rect
      x={-width / 2}
      y={-height / 2}
      width={width}
      height={height}
      rx={width === height ? 1 : 2}
      transform={`translate(${place.x} ${place.y}) rotate(${angle}) scale(${unit})`}
      // The wide, unseen border catches a press beside the handle.
      className={`pointer-events-auto stroke-transparent ${className}`}
      strokeWidth={2 * REACH}
      style={{ cursor: grip.cursor, paintOrder: 'stroke' }}
      {...others}
    />
  )
}

interface SelectionProps {
  box: DrawnBox
  /** A text gets wider at its sides, anything else grows there. */
  isText: boolean
  /** Canvas pixels that show as one on the screen. */
  unit: number
}

/** From halves of the frame around a clip to the canvas. */
function placeOn({ box, isText, unit }: SelectionProps) {
  const { a, b, c, d } = box.matrix
  const room = isText ? TEXT_ROOM * unit : 0
  const half = {
    x: box.width / 2 + room / (Math.hypot(a, b) || 1),
    y: box.height / 2 + room / (Math.hypot(c, d) || 1),
  }
  return ([x, y]: [number, number]) => onCanvas(box, x * half.x, y * half.y)
}

/** The frame around the selected clip; it can be moved by any place inside. */
export function SelectionFrame(props: SelectionProps) {
  const at = placeOn(props)
  const { unit } = props
  return (
    <polygon
      points={listOf(CORNERS.map((corner) => at(corner.at)))}
      className="pointer-events-auto cursor-move fill-transparent stroke-accent"
      strokeWidth={1.5 * unit}
      strokeDasharray={`${6 * unit} ${4 * unit}`}
    />
  )
}

interface SelectionGripsProps extends SelectionProps {
  /** Upper end of what can be seen of the canvas. */
  top: number
  onGrip: (handle: Handle, event: PointerEvent<SVGElement>) => void
}

/** What the selected clip is scaled and turned by. */
export function SelectionGrips({ top, onGrip, ...props }: SelectionGripsProps) {
  const { box, isText, unit } = props
  const { a, b } = box.matrix
  const at = placeOn(props)
  const angle = (Math.atan2(b, a) * 180) / Math.PI
  const upper = at([0, -1])
  const lower = at([0, 1])
  const height = Math.hypot(upper.x - lower.x, upper.y - lower.y) || 1
  const out = { x: (upper.x - lower.x) / height, y: (upper.y - lower.y) / height }
  const stemTo = (length: number): Point => ({
    x: upper.x + out.x * length * unit,
    y: upper.y + out.y * length * unit,
  })
  // Over a clip that fills the viewer the handle would lie outside of it, and inside a flat one on what it shows.
  const isOutside = stemTo(STEM).y < top + 8 * unit
  const isFlat = height < 2 * INNER_STEM * unit
  const knob = stemTo(!isOutside ? STEM : isFlat ? -(height / unit + STEM) : -INNER_STEM)
  const foot = isOutside && isFlat ? lower : upper
  return (
    <>
      <line x1={foot.x} y1={foot.y} x2={knob.x} y2={knob.y} className="stroke-accent/50" strokeWidth={unit} />
      <circle
        cx={knob.x}
        cy={knob.y}
        r={6 * unit}
        data-handle="rotate"
        className="pointer-events-auto cursor-grab fill-surface-1 stroke-accent"
        strokeWidth={2 * unit}
        onPointerDown={(event) => onGrip('rotate', event)}
      />
      {[...(isText ? SIDES : EDGES), ...CORNERS].map((grip) => (
        <GripMark
          key={grip.handle}
          {...{ grip, angle, unit }}
          place={at(grip.at)}
          data-handle={grip.handle}
          className="fill-accent"
          onPointerDown={(event) => onGrip(grip.handle, event)}
        />
      ))}
    </>
  )
}
