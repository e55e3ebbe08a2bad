/*
 * Draws a mask's outline with its points and, for the selected one, its two handles, and tells the
 * caller which part was pressed. It holds no state: vertices, selection and lock come in as props,
 * and a press goes out through `onPress` or `onPressTwice` with the part and its index. Points,
 * handles and line widths keep their size on the screen whatever the scale.
 */
import type { MouseEvent, PointerEvent } from 'react'
import type { MaskVertex } from '@/common/project'
import { maskPathData } from '@/ui/render/geometry'

export interface MaskPart {
  part: 'outline' | 'vertex' | 'in' | 'out'
  /**
   * Place in `vertices`; -1 for the outline, and the selected point's for a handle.
   */
  index: number
}

interface MaskOutlineProps {
  /** In pixels of the canvas. */
  vertices: readonly MaskVertex[]
  /** Screen pixels of one canvas pixel. */
  scale: number
  /**
   * An index that matches no point lights none and shows no handles.
   */
  selected: number
  /**
   * Takes `pointer-events-auto` off the parts and changes the line's colour; the listeners stay
   * on.
   */
  isLocked?: boolean
  isOpen?: boolean
  showsHandles?: boolean
  onPress?: (event: PointerEvent<SVGElement>, part: MaskPart) => void
  onPressTwice?: (event: MouseEvent<SVGElement>, part: MaskPart) => void
}

/** Wide, unseen borders catch a press beside a point. */
const GRAB = { strokeWidth: 10, style: { paintOrder: 'stroke' } } as const

/** Paths count in percent of something. */
const IN_PIXELS = { width: 100, height: 100 }

/** An outline with its points; the selected one has the handles that bend it. */
export function MaskOutline(props: MaskOutlineProps) {
  const { vertices, scale, selected, isLocked, isOpen, showsHandles, onPress, onPressTwice } = props
  // At scale 2 this halves the shapes, so a square of 8 is still 8 screen pixels wide.
  const steady = `scale(${1 / scale})`
  const path = maskPathData(vertices, !isOpen, IN_PIXELS)
  const catches = isLocked ? '' : 'pointer-events-auto'
  const on = (part: MaskPart) => ({
    onPointerDown: (event: PointerEvent<SVGElement>) => onPress?.(event, part),
    onDoubleClick: (event: MouseEvent<SVGElement>) => onPressTwice?.(event, part),
  })
  const current = showsHandles ? vertices[selected] : undefined
  // Later shapes lie on top: the points come last, so a press where a handle lies on its point
  // reaches the point.
  return (
    <>
      <path
        d={path}
        className={`${catches} cursor-move fill-none stroke-transparent`}
        strokeWidth={12}
        vectorEffect="non-scaling-stroke"
        {...on({ part: 'outline', index: -1 })}
      />
      <path
        d={path}
        className={`fill-none ${isLocked ? 'stroke-text/50' : 'stroke-accent'}`}
        strokeWidth={1.5}
        vectorEffect="non-scaling-stroke"
      />
      {current &&
        (['in', 'out'] as const).map((part) => {
          // Handles are stored as distances from their point: x 100 with `inX` -20 lies at 80, and
          // a missing distance counts as 0.
          const at = {
            x: current.x + (current[`${part}X`] ?? 0),
            y: current.y + (current[`${part}Y`] ?? 0),
          }
          // The first circle's border is widened and unseen for catching, so the second draws the
          // ring that is seen.
          return (
            <g key={part}>
              <line
                x1={current.x}
                y1={current.y}
                x2={at.x}
                y2={at.y}
                className="stroke-accent/60"
                vectorEffect="non-scaling-stroke"
              />
              <circle
                data-mask-handle={part}
                r={4}
                transform={`translate(${at.x} ${at.y}) ${steady}`}
                className={`${catches} cursor-crosshair fill-surface-1 stroke-transparent`}
                {...GRAB}
                {...on({ part, index: selected })}
              />
              <circle
                r={4}
                transform={`translate(${at.x} ${at.y}) ${steady}`}
                className="fill-none stroke-accent"
                strokeWidth={1.5}
              />
            </g>
          )
        })}
      {vertices.map((vertex, index) => (
        <rect
          key={index}
          data-mask-vertex={index}
          x={-4}
          y={-4}
          width={8}
          height={8}
          transform={`translate(${vertex.x} ${vertex.y}) ${steady}`}
          className={`${catches} cursor-pointer stroke-transparent ${index === selected ? 'fill-text' : 'fill-accent'}`}
          {...GRAB}
          {...on({ part: 'vertex', index })}
        />
      ))}
    </>
  )
}
