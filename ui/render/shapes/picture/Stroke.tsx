import type { SVGAttributes } from 'react'
import { type ClipStroke, gradientColorAt } from '@/common/graphics'
import type { Box } from './bounds'
import { colourOr, gradientStopsAt } from './colours'
import type { DrawnOutline } from './outline'
import { Gradient, type Paint } from './paints'
import { variableWidthStrokeOutline } from './taper'
import { type Piece, piecesOf, type Trim } from './trims'

/** A gradient along the line is drawn in so many pieces of one colour. */
const SEGMENTS = 40

const GRADIENTS = ['linear', 'linear-gradient', 'radial', 'radial-gradient']

interface StrokeProps {
  id: string
  stroke: ClipStroke
  width: number
  dashOffset: number
  outline: DrawnOutline
  trim: Trim | null
  time: number
  box: Box
}

function strokePaint({ stroke, id, time, box }: StrokeProps): Paint {
  const plain = { colour: colourOr(stroke.color, '#ffffff'), definition: null }
  const { gradient } = stroke
  if (!gradient || gradient.gradientMode === 'along-path') return plain
  if (gradient.type && !GRADIENTS.includes(gradient.type)) return plain
  const stops = gradientStopsAt(gradient, time)
  if (!stops.length) return plain
  // Its middle is always that of the shape.
  const centred = { ...gradient, cx: 50, cy: 50, r: 50 }
  return {
    colour: `url(#${id})`,
    definition: <Gradient id={id} type={gradient.type} gradient={centred} stops={stops} box={box} />,
  }
}

/** A part of a line as a dash; the whole line stays without, so that its ends join. */
const dashOf = ({ from, to }: Pick<Piece, 'from' | 'to'>) =>
  from <= 0 && to >= 1
    ? undefined
    : { pathLength: 1, strokeDasharray: `${to - from} 2`, strokeDashoffset: -from }

function AlongPath({ piece, ...props }: StrokeProps & { piece: Piece }) {
  const stops = gradientStopsAt(props.stroke.gradient!, props.time)
  return Array.from({ length: SEGMENTS }, (_, k) => {
    const [begin, end] = [k, k + 1].map((edge) => (edge / SEGMENTS - piece.begins) / piece.share)
    const [from, to] = [Math.max(piece.from, begin!), Math.min(piece.to, end!)]
    if (to - from < 1e-6) return null
    const { color, opacity } = gradientColorAt(stops, (k + 0.5) / SEGMENTS)
    return (
      <path key={k} d={piece.path} {...dashOf({ from, to })} stroke={color} strokeOpacity={opacity / 100} />
    )
  })
}

const dashesOf = ({ dashArray }: ClipStroke) => {
  const dashes = Array.isArray(dashArray)
    ? dashArray.filter((dash) => Number.isFinite(dash) && dash >= 0)
    : []
  return dashes.some((dash) => dash > 0) ? dashes.join(' ') : undefined
}

type Cap = SVGAttributes<SVGElement>['strokeLinecap']
type Join = SVGAttributes<SVGElement>['strokeLinejoin']

/** One stroke of a shape: plain, dashed, trimmed, tapering or coloured on its way, on its line or inside of it. */
export function Stroke(props: StrokeProps) {
  const { id, stroke, width, outline, trim, dashOffset } = props
  const opacity = (stroke.opacity ?? 100) / 100
  if (!(width > 0) || !(opacity > 0)) return null
  const { colour, definition } = strokePaint(props)
  const isAlong =
    stroke.gradient?.gradientMode === 'along-path' && gradientStopsAt(stroke.gradient, props.time).length >= 2
  const pieces = trim || isAlong || stroke.taper ? piecesOf(outline.path, trim ?? WHOLE) : null
  const isInside = stroke.paintStyle === 'transparent' || stroke.paintStyle === 'reveal'
  const clip = `${id}-inside`
  const drawn = () => {
    if (stroke.taper)
      return pieces!.map(({ path, from, to }, i) => (
        <path
          key={i}
          d={variableWidthStrokeOutline(path, width, stroke.taper!, from, to)}
          fill={colour}
          stroke="none"
        />
      ))
    if (isAlong) return pieces!.map((piece, i) => <AlongPath key={i} {...props} piece={piece} />)
    if (pieces) return pieces.map((piece, i) => <path key={i} d={piece.path} {...dashOf(piece)} />)
    return <path d={outline.path} strokeDasharray={dashesOf(stroke)} strokeDashoffset={dashOffset} />
  }
  return (
    <>
      {definition}
      {isInside && (
        <clipPath id={clip}>
          <path d={outline.path} clipRule={outline.isEvenOdd ? 'evenodd' : undefined} />
        </clipPath>
      )}
      <g
        fill="none"
        stroke={colour}
        strokeWidth={width}
        strokeLinecap={(stroke.lineCap ?? 'round') as Cap}
        strokeLinejoin={(stroke.lineJoin ?? 'round') as Join}
        opacity={opacity}
        clipPath={isInside ? `url(#${clip})` : undefined}
      >
        {drawn()}
      </g>
    </>
  )
}

const WHOLE = { from: 0, to: 1, isIndividual: false }
