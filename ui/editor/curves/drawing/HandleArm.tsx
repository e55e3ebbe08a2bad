import type { SVGProps } from 'react'
import type { Point } from '@/common/project'

interface HandleArmProps extends Omit<SVGProps<SVGCircleElement>, 'from'> {
  /** The handle itself. */
  at: Point
  /** What it belongs to. */
  from: Point
  colour: string
}

/** A handle that bends a curve, held by a line. */
export const HandleArm = ({ at, from, colour, ...handle }: HandleArmProps) => (
  <g style={{ color: colour }}>
    <line
      x1={at.x}
      y1={at.y}
      x2={from.x}
      y2={from.y}
      stroke="currentColor"
      strokeDasharray="3 3"
      opacity={0.6}
    />
    <circle {...handle} cx={at.x} cy={at.y} r={4} fill="currentColor" stroke="black" />
  </g>
)
