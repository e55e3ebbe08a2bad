/*
 * Draws one stroke of an outline as SVG, in one of three ways. A tapering stroke becomes filled
 * shapes, a gradient along the path becomes many short pieces of one colour, and anything else is
 * a path with dashes that also do the trimming. Paint, width and joins sit on a group around them,
 * which may be clipped to the inside of the outline. Cutting into pieces is skipped for a plain
 * whole line.
 */
import type { SVGAttributes } from 'react'
import { type ClipStroke, gradientColorAt, type PathBox } from '@/common/graphics'
import { colourOr, gradientStopsAt } from './colours'
import { dashesOf, partOfLine } from './dashes'
import type { DrawnOutline } from './outline'
import { Gradient, type Paint } from './paints'
import { variableWidthStrokeOutline } from './taper'
import { type Piece, piecesOf, type Trim } from './trims'

/** A gradient along the line is drawn in so many pieces of one colour. */
const SEGMENTS = 40

const GRADIENTS = ['linear', 'linear-gradient', 'radial', 'radial-gradient']

/**
 * `width` and `dashOffset` are already keyed for this moment, so use them and not those in
 * `stroke`. `id` names the gradient and the clip.
 */
interface StrokeProps {
  id: string
  stroke: ClipStroke
  width: number
  dashOffset: number
  outline: DrawnOutline
  trim: Trim | null
  time: number
  box: PathBox
}

function strokePaint({ stroke, id, time, box }: StrokeProps): Paint {
  const plain = { colour: colourOr(stroke.color, '#ffffff'), definition: null }
  const { gradient } = stroke
  // Gradients along the path have no single paint. The plain colour returned for them is what a
  // taper, or a gradient with fewer than two stops, is drawn in.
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

function AlongPath({ piece, dashes, ...props }: StrokeProps & { piece: Piece; dashes: readonly number[] }) {
  const stops = gradientStopsAt(props.stroke.gradient!, props.time)
  return Array.from({ length: SEGMENTS }, (_, k) => {
    // Edges are shares of all pieces together and are turned into shares of this piece. If it
    // begins at 0.5 and has a share of 0.5, the edge 30/40 lies at (0.75 - 0.5) / 0.5 = 0.5.
    const [begin, end] = [k, k + 1].map((edge) => (edge / SEGMENTS - piece.begins) / piece.share)
    const [from, to] = [Math.max(piece.from, begin!), Math.min(piece.to, end!)]
    const drawn =
      to - from < 1e-6 ? null : partOfLine({ path: piece.path, from, to }, dashes, props.dashOffset)
    if (!drawn) return null
    // The colour goes by the place on the whole line, so trimming hides colours but doesn't move
    // them.
    const { color, opacity } = gradientColorAt(stops, (k + 0.5) / SEGMENTS)
    return <path key={k} d={piece.path} {...drawn} stroke={color} strokeOpacity={opacity / 100} />
  })
}

/** One stroke of a shape: plain, dashed, trimmed, tapering or coloured on its way, on its line or inside of it. */
export function Stroke(props: StrokeProps) {
  const { id, stroke, width, outline, trim, dashOffset } = props
  const opacity = (stroke.opacity ?? 100) / 100
  // Written as `!(… > 0)` so that NaN draws nothing either.
  if (!(width > 0) || !(opacity > 0)) return null
  const { colour, definition } = strokePaint(props)
  const isAlong =
    stroke.gradient?.gradientMode === 'along-path' && gradientStopsAt(stroke.gradient, props.time).length >= 2
  // Must be filled whenever there is a taper or a gradient along the path: both branches below
  // rely on it.
  const pieces = trim || isAlong || stroke.taper ? piecesOf(outline.path, trim ?? WHOLE) : null
  const dashes = dashesOf(stroke)
  // An open line has no inside: nothing of it would be left.
  const isInside = /transparent|reveal/.test(stroke.paintStyle ?? '') && /z/i.test(outline.path)
  const clip = `${id}-inside`
  const drawn = () => {
    if (stroke.taper)
      return pieces!.map((piece, i) => (
        <path
          key={i}
          d={variableWidthStrokeOutline(piece, width, stroke, dashOffset)}
          fill={colour}
          stroke="none"
        />
      ))
    if (isAlong)
      return pieces!.map((piece, i) => <AlongPath key={i} {...props} piece={piece} dashes={dashes} />)
    return (pieces ?? [{ path: outline.path, from: 0, to: 1 }]).map((piece, i) => {
      // Null when the trimmed part falls into a gap between dashes.
      const line = partOfLine(piece, dashes, dashOffset)
      return line && <path key={i} d={piece.path} {...line} />
    })
  }
  // The stroke is centred on the outline, so clipping to the inside leaves half of it: a width of
  // 10 shows 5.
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
        strokeLinecap={(stroke.lineCap ?? 'round') as SVGAttributes<SVGElement>['strokeLinecap']}
        strokeLinejoin={(stroke.lineJoin ?? 'round') as SVGAttributes<SVGElement>['strokeLinejoin']}
        opacity={opacity}
        clipPath={isInside ? `url(#${clip})` : undefined}
      >
        {drawn()}
      </g>
    </>
  )
}

const WHOLE = { from: 0, to: 1, isIndividual: false }
