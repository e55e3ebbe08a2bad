/*
 * Draws one keyframe as a small shape around its own origin, moved into place by the outer group.
 * A square turned by 45 degrees is the base; `hold` leaves it upright with a bar below, and
 * `bezier` adds a dot above.
 */
import type { EasingName } from '@/common/project'

interface MarkerProps {
  x: number
  y: number
  easing: EasingName
  colour: string
  size: number
  isLit: boolean
  isSelected: boolean
}

/** A keyframe on its curve; its shape tells how the value goes on from there. */
export function Marker({ x, y, easing, colour, size, isLit, isSelected }: MarkerProps) {
  const isHollow = easing === 'linear' && !isLit
  // Left edge of the filled half, before the turn: at size 8, `ease-in` fills 0 to 4 and
  // `ease-out` -4 to 0. Zero is a real edge here, so the checks below compare with null.
  const half = easing === 'ease-in' ? 0 : easing === 'ease-out' ? -size / 2 : null
  const fill = isLit ? 'var(--color-text)' : colour
  return (
    <g
      transform={`translate(${x} ${y})`}
      style={isSelected ? { filter: `drop-shadow(0 0 4px ${colour})` } : undefined}
    >
      <g transform={easing === 'hold' ? undefined : 'rotate(45)'}>
        <rect
          x={-size / 2}
          y={-size / 2}
          width={size}
          height={size}
          fill={isHollow || half !== null ? 'var(--color-surface)' : fill}
          stroke={isHollow ? colour : 'black'}
          strokeWidth={isHollow ? 1.5 : 1}
        />
        {half !== null && <rect x={half} y={-size / 2} width={size / 2} height={size} fill={fill} />}
      </g>
      {easing === 'bezier' && <circle cy={-size - 2} r={2} className="fill-accent" />}
      {easing === 'hold' && <rect x={-size / 2} y={size / 2 + 2} width={size} height={2} fill="#ff9800" />}
    </g>
  )
}
