import type { SVGAttributes } from 'react'
import type { Point } from '@/common/project'
import { clipPropertyAt } from './style'
import type { LayerKind, LayerProps } from './types'

interface Geometry {
  shapeType?: string
  width?: number
  height?: number
  roundness?: number
  radiusX?: number
  radiusY?: number
  points?: number
  outerRadius?: number
  innerRadius?: number
  startPoint?: Point
  endPoint?: Point
  pathData?: string
}

interface Fill {
  type?: string
  color?: string
  opacity?: number
}

interface Stroke {
  color?: string
  width?: number
  opacity?: number
  lineCap?: SVGAttributes<SVGElement>['strokeLinecap']
  lineJoin?: SVGAttributes<SVGElement>['strokeLinejoin']
}

/** Corners of a polygon or a star around the middle, the first one straight above it. */
function corners({ shapeType, points, outerRadius = 60, innerRadius = 25 }: Geometry): string {
  const isStar = shapeType === 'star'
  const count = isStar ? 2 * (points ?? 5) : (points ?? 6)
  return Array.from({ length: count }, (_, i) => {
    const angle = (i * 2 * Math.PI) / count - Math.PI / 2
    const radius = isStar && i % 2 ? innerRadius : outerRadius
    return `${radius * Math.cos(angle)},${radius * Math.sin(angle)}`
  }).join(' ')
}

function Outline({ shape }: { shape: Geometry }) {
  const { width = 100, height = 100 } = shape
  switch (shape.shapeType ?? 'rectangle') {
    case 'rectangle':
      return (
        <rect
          x={-width / 2}
          y={-height / 2}
          width={width}
          height={height}
          rx={Math.min(shape.roundness ?? 0, width / 2, height / 2)}
        />
      )
    case 'ellipse':
      return <ellipse rx={shape.radiusX ?? width / 2} ry={shape.radiusY ?? height / 2} />
    case 'polygon':
    case 'star':
      return <polygon points={corners(shape)} />
    case 'line': {
      const { startPoint: from = { x: -200, y: 0 }, endPoint: to = { x: 200, y: 0 } } = shape
      return <line x1={from.x} y1={from.y} x2={to.x} y2={to.y} />
    }
    default:
      return <path d={shape.pathData} />
  }
}

/** Size of the box around the middle that holds the outline. */
function sizeOf({ shapeType, startPoint, endPoint, ...shape }: Geometry): [number, number] {
  const { width = 100, height = 100, radiusX = width / 2, radiusY = height / 2, outerRadius = 60 } = shape
  if (shapeType === 'ellipse') return [2 * radiusX, 2 * radiusY]
  if (shapeType === 'polygon' || shapeType === 'star') return [2 * outerRadius, 2 * outerRadius]
  if (shapeType !== 'line') return [width, height]
  // Without any height a browser draws nothing.
  const farthest = (axis: 'x' | 'y', fallback: number) =>
    Math.max(1, ...[startPoint, endPoint].map((point) => 2 * Math.abs(point?.[axis] ?? fallback)))
  return [farthest('x', 200), farthest('y', 0)]
}

function ShapeLayer({ clip, style }: LayerProps) {
  const { props = {} } = clip
  const stored = (props.shape ?? {}) as Geometry
  const fill = (props.fill ?? { type: 'solid' }) as Fill
  const stroke = props.stroke as Stroke | undefined
  const shape = {
    ...stored,
    width: clipPropertyAt(clip, 'shape.width', stored.width ?? 100),
    height: clipPropertyAt(clip, 'shape.height', stored.height ?? 100),
  }
  const [width, height] = sizeOf(shape)
  return (
    <div className="shrink-0" style={{ ...style, width, height }}>
      <svg role="img" aria-label={clip.title} className="h-full w-full overflow-visible">
        <g
          transform={`translate(${width / 2} ${height / 2})`}
          fill={fill.type === 'solid' ? (fill.color ?? '#ffffff') : 'none'}
          fillOpacity={(fill.opacity ?? 100) / 100}
          {...(stroke && {
            stroke: stroke.color ?? '#ffffff',
            strokeWidth: stroke.width ?? 2,
            strokeOpacity: (stroke.opacity ?? 100) / 100,
            strokeLinecap: stroke.lineCap ?? 'round',
            strokeLinejoin: stroke.lineJoin ?? 'round',
          })}
        >
          <Outline shape={shape} />
        </g>
      </svg>
    </div>
  )
}

export const shapeLayer: LayerKind = { applies: (clip) => clip.type === 'shape', Layer: ShapeLayer }
