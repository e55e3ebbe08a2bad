import { type ClipFill, type ClipGradient, type PathBox, sortStopsStable } from '@/common/graphics'
import { colourOr, gradientStopsAt } from './colours'

const RADIAL = /^radial/

interface GradientProps {
  id: string
  type: string | undefined
  gradient: ClipGradient
  stops: ReturnType<typeof gradientStopsAt>
  box: PathBox
}

const percentOr = (value: unknown, fallback: number) =>
  (typeof value === 'number' && Number.isFinite(value) ? value : fallback) / 100

/** A gradient over the box of a shape. The box is given, since a straight line has none of its own. */
export function Gradient({ id, type, gradient, stops, box }: GradientProps) {
  const common = {
    id,
    gradientUnits: 'userSpaceOnUse',
    gradientTransform: `translate(${box.x} ${box.y}) scale(${box.width || 1} ${box.height || 1})`,
    children: sortStopsStable(stops).map(({ offset, color, opacity }, i) => (
      <stop key={i} offset={offset} stopColor={color} stopOpacity={opacity / 100} />
    )),
  }
  if (RADIAL.test(type ?? ''))
    return (
      <radialGradient
        {...common}
        cx={percentOr(gradient.cx, 50)}
        cy={percentOr(gradient.cy, 50)}
        r={percentOr(gradient.r, 50)}
      />
    )
  const angle = ((Number(gradient.angle) || 0) * Math.PI) / 180
  const [x, y] = [Math.cos(angle) / 2, Math.sin(angle) / 2]
  return <linearGradient {...common} x1={0.5 - x} y1={0.5 - y} x2={0.5 + x} y2={0.5 + y} />
}

/** Gradients lie in a record of their own; one ready-made shape keeps them in the fill itself. */
export const gradientOf = (fill: ClipFill): ClipGradient | null =>
  fill.gradient ?? (fill.stops ? { stops: fill.stops, angle: fill.angle } : null)

export interface Paint {
  colour: string
  /** To be put beside the shape. */
  definition: React.ReactElement | null
}

/** What an area is filled with; null for nothing. */
export function fillPaint(fill: ClipFill, id: string, time: number, box: PathBox): Paint | null {
  if (fill.type === 'solid') return { colour: colourOr(fill.color, '#ffffff'), definition: null }
  const gradient = gradientOf(fill)
  if (!gradient || !(fill.type === 'linear-gradient' || fill.type === 'radial-gradient')) return null
  const stops = gradientStopsAt(gradient, time)
  return {
    colour: `url(#${id})`,
    definition: <Gradient id={id} type={fill.type} gradient={gradient} stops={stops} box={box} />,
  }
}
