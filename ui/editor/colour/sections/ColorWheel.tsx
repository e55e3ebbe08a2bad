/*
 * Shows a round colour field whose puck stands for a point in the unit disc, with x to the right
 * and y upwards. Pointer and keys both turn their input into such a point, bring it onto the disc
 * and hand it to onChange. The wheel keeps no position itself: the puck moves only when a new
 * value comes in.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import { clamp } from '@/common/basics'
import type { Point } from '@/common/project'
import { useHeldStep } from '@/ui/editor/kit'
import { ARROWS, type Spot } from '@/ui/shell/kit'

const PUCK = 10
const EDGE = 9

/**
 * Thirteen stops of 30 degrees run from 0 to 360. The last equals the first, so the ring closes
 * without a seam.
 */
const HUES = Array.from({ length: 13 }, (_, i) => `hsl(${i * 30} 55% 35%)`).join(', ')

/**
 * Points inside the disc stay as they are; those outside are pulled to the rim, so (1, 1) becomes
 * about (0.71, 0.71). The lower bound of 1 also keeps the centre from being divided by 0.
 */
function onDisc(x: number, y: number): Point {
  const length = Math.max(1, Math.hypot(x, y))
  return { x: x / length, y: y / length }
}

interface ColorWheelProps {
  label: string
  value: Point
  onChange: (position: Point) => void
  onReset: () => void
  size?: number
}

/** Pulls colours towards a hue; its middle changes nothing. */
export function ColorWheel({ label, value, onChange, onReset, size = 130 }: ColorWheelProps) {
  const hold = useHeldStep(`Farbrad ${label}`)
  // Pixels from centre to rim, for size 130 that is 65 - 9 = 56. Drawing and pointer input must
  // use the same number, or the puck would not sit under the pointer.
  const reach = size / 2 - EDGE
  const distance = Math.hypot(value.x, value.y)
  // Screen y grows downwards, so y is subtracted: the value (0, 1) gives 65 - 56 = 9, the top of
  // the ring.
  const puck = { x: size / 2 + value.x * reach, y: size / 2 - value.y * reach }

  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    event.preventDefault()
    // Focus is set by hand, so the arrow keys go on from where the pointer left the puck.
    event.currentTarget.focus()
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    // Measures against the box taken at the press. With a reach of 56, a pointer 28 pixels right
    // of the centre gives x = 0.5.
    const take = ({ clientX, clientY }: Spot) => {
      const x = (clientX - left - width / 2) / reach
      const y = (top + height / 2 - clientY) / reach
      onChange(onDisc(clamp(x, -1, 1), clamp(y, -1, 1)))
    }
    hold(event, take)
    // The press itself counts too, so a click without any movement already sets the point.
    take(event)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const arrow = ARROWS[event.key]
    const length = event.shiftKey ? 0.06 : 0.02
    if (arrow) {
      const [x, y] = [value.x + arrow.x * length, value.y - arrow.y * length]
      onChange(onDisc(clamp(x, -1, 1), clamp(y, -1, 1)))
    } else if (event.key === 'Escape') onReset()
    else return
    // Reached only for arrows and Escape. Other keys have returned before and keep their usual
    // effect, such as Tab.
    event.preventDefault()
  }
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuenow={Math.round(distance * 100)}
      aria-valuetext={`X: ${Math.round(value.x * 100)}%, Y: ${Math.round(value.y * 100)}%`}
      data-owns-keys="Escape"
      onPointerDown={press}
      onDoubleClick={onReset}
      onKeyDown={onKeyDown}
      className="relative shrink-0 cursor-crosshair touch-none rounded-full focus-visible:outline-2 focus-visible:outline-accent"
      style={{
        width: size,
        height: size,
        background: `radial-gradient(closest-side, rgb(0 0 0 / 75%), rgb(0 0 0 / 45%) 60%, transparent 96%), conic-gradient(from 90deg, ${HUES})`,
      }}
    >
      <svg aria-hidden="true" width={size} height={size} className="absolute inset-0">
        <g className="fill-none stroke-text/20">
          <circle cx={size / 2} cy={size / 2} r={reach / 2} />
          <path d={`M ${EDGE} ${size / 2} H ${size - EDGE} M ${size / 2} ${EDGE} V ${size - EDGE}`} />
        </g>
        {distance > 0 && (
          <line x1={size / 2} y1={size / 2} x2={puck.x} y2={puck.y} className="stroke-text/60" />
        )}
        <circle
          cx={puck.x}
          cy={puck.y}
          r={PUCK / 2}
          strokeWidth={1.5}
          className="fill-surface stroke-text"
          style={
            distance > 0.05
              ? { filter: `drop-shadow(0 0 5px rgb(255 255 255 / ${Math.min(0.4, 0.5 * distance) * 100}%))` }
              : undefined
          }
        />
      </svg>
    </div>
  )
}
