/*
 * Builds the SVG picture of a shape clip for one moment. The outline comes first, then its fills
 * and strokes as one picture, which is repeated for each copy of the repeater, with one filter
 * around them all. A trim acts in one of two places: on the strokes before repeating, or on the
 * row of copies after it. The result also tells the size, without strokes and effects, for whoever
 * places the picture.
 */
import { type ClipFill, type ClipStroke, type PathBox, pathBox, type ShapeClipProps } from '@/common/graphics'
import { copiesOf, type ShapeCopy } from './copies'
import { hasDrawnEffects, ShapeEffectsFilter } from './effects'
import { type DrawnOutline, outlineAt } from './outline'
import { fillPaint } from './paints'
import { Stroke } from './Stroke'
import { hasTrims, type Trim, trimAt } from './trims'
import type { ShapeMoment } from './types'

interface Painted<Record> {
  paint: Record
  /** Only the main paints can be keyed. */
  isMain: boolean
}

/**
 * One filled list is enough to switch to lists. A list that is missing then still falls back to
 * the main paint, while an empty one draws nothing: strokes listed with `fills: []` leave the
 * shape unfilled.
 */
function paintsOf(props: ShapeClipProps): { fills: Painted<ClipFill>[]; strokes: Painted<ClipStroke>[] } {
  const { fill, stroke, fills, strokes } = props
  const hasLists = Boolean(fills?.length || strokes?.length)
  const listed = <Record,>(paints: Record[]) => paints.map((paint) => ({ paint, isMain: false }))
  const isLine = props.shape?.shapeType === 'line'
  const main = { paint: fill ?? { type: 'solid' }, isMain: true }
  // Without a stroke nothing would be left of a line.
  const mainStroke = stroke ?? (isLine ? {} : undefined)
  return {
    fills: isLine ? [] : hasLists && fills ? listed(fills) : [main],
    strokes: hasLists && strokes ? listed(strokes) : mainStroke ? [{ paint: mainStroke, isMain: true }] : [],
  }
}

interface FillProps {
  id: string
  fill: Painted<ClipFill>
  outline: DrawnOutline
  moment: ShapeMoment
  box: PathBox
}

function Fill({ id, fill: { paint, isMain }, outline, moment, box }: FillProps) {
  const drawn = fillPaint(paint, id, moment.time, box)
  // In percent, and only the main fill follows keyframes. They may go beyond 100, hence the limit
  // when drawing.
  const stored = paint.opacity ?? 100
  const opacity = (isMain ? moment.at('fill.opacity', stored) : stored) / 100
  if (!drawn || !(opacity > 0)) return null
  return (
    <>
      {drawn.definition}
      <path
        d={outline.path}
        fill={drawn.colour}
        fillOpacity={Math.min(1, opacity)}
        fillRule={outline.isEvenOdd ? 'evenodd' : undefined}
      />
    </>
  )
}

/**
 * SVG applies these from right to left: turned first, then scaled, then moved. `boxAround` does
 * the same sum by hand, so change both together.
 */
const transformOf = ({ x, y, scaleX, scaleY, rotation }: ShapeCopy) =>
  x || y || rotation || scaleX !== 1 || scaleY !== 1
    ? `translate(${x} ${y}) scale(${scaleX} ${scaleY}) rotate(${rotation})`
    : undefined

/** The box that holds all copies, and the middle. */
function boxAround(copies: readonly ShapeCopy[], box: PathBox): PathBox {
  const corners = [box.x, box.x + box.width].flatMap((x) =>
    [box.y, box.y + box.height].map((y) => ({ x, y })),
  )
  // Starting from zeros instead of infinities is what keeps the middle inside.
  let [left, top, right, bottom] = [0, 0, 0, 0]
  for (const copy of copies) {
    const turn = (copy.rotation * Math.PI) / 180
    const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
    for (const corner of corners) {
      // The corner 50,0 turned by 90 degrees becomes 0,50; with a `scaleY` of 2 and a `y` of 10 it
      // ends at 110.
      const x = copy.x + copy.scaleX * (corner.x * cos - corner.y * sin)
      const y = copy.y + copy.scaleY * (corner.x * sin + corner.y * cos)
      ;[left, right] = [Math.min(left, x), Math.max(right, x)]
      ;[top, bottom] = [Math.min(top, y), Math.max(bottom, y)]
    }
  }
  return { x: left, y: top, width: right - left, height: bottom - top }
}

function Cut({
  id,
  cut: [from, to],
  box,
  room,
}: {
  id: string
  cut: [number, number]
  box: PathBox
  room: number
}) {
  // The outer edges leave the stroke its room.
  const left = from <= 0 ? box.x - room : box.x + box.width * from
  // With a box from -50 to 50 and room 4, the cut 0.25 to 1 reaches from -25 to 54.
  const right = to >= 1 ? box.x + box.width + room : box.x + box.width * to
  // Lies inside the copy's own group, so the cut turns and scales with the copy.
  return (
    <clipPath id={id}>
      <rect x={left} y={box.y - room} width={Math.max(0, right - left)} height={box.height + 2 * room} />
    </clipPath>
  )
}

/**
 * The picture of a shape clip, around the shape's middle. `id` must be its own on the page: gradients and masks are
 * found by it.
 */
export function buildShapeSvg(id: string, props: ShapeClipProps, moment: ShapeMoment) {
  const trim = trimAt(props, moment)
  // A trim after the repeater leaves the strokes whole; `copiesOf` turns it into cuts.
  const isTrimmed = !trim.isAfterRepeater && (trim.from > 0 || trim.to < 1)
  const outline = outlineAt(props, moment, isTrimmed || hasTrims(props))
  const box = pathBox(outline.path)
  const copies = copiesOf(props, trim, moment)
  const { fills, strokes } = paintsOf(props)
  const strokeTrim: Trim | null = isTrimmed ? trim : null
  // Worked out before drawing because the widest one also sets the room for cuts and effects.
  const widths = strokes.map(({ paint, isMain }) =>
    isMain ? moment.at('stroke.width', paint.width ?? 2) : (paint.width ?? 2),
  )
  const picture = (
    <>
      {fills.map((fill, i) => (
        <Fill key={`fill-${i}`} id={`${id}-fill-${i}`} {...{ fill, outline, moment, box }} />
      ))}
      {strokes.map(({ paint, isMain }, i) => (
        <Stroke
          key={`stroke-${i}`}
          id={`${id}-stroke-${i}`}
          stroke={paint}
          width={widths[i]!}
          dashOffset={
            isMain ? moment.at('stroke.dashOffset', paint.dashOffset ?? 0) : (paint.dashOffset ?? 0)
          }
          trim={strokeTrim}
          time={moment.time}
          {...{ outline, box }}
        />
      ))}
    </>
  )
  // Copies lie on one side of the middle; the picture is as wide on both, without strokes and shadows.
  const part = boxAround(copies, box)
  // Three copies 100 apart of a box from -50 to 50 reach from -50 to 250, so the width is 2 * 250
  // = 500.
  const width = 2 * Math.max(-part.x, part.x + part.width)
  const height = 2 * Math.max(-part.y, part.y + part.height)
  // The 0 matters without strokes: the maximum of nothing is -Infinity.
  const room = Math.max(0, ...widths)
  const filtered = hasDrawnEffects(props.effects) && `${id}-effects`
  // The filter sits around all copies, so a shadow falls from the whole row and not from one copy
  // onto the next.
  const content = (
    <g filter={filtered ? `url(#${filtered})` : undefined}>
      {filtered && (
        <ShapeEffectsFilter
          id={filtered}
          box={{
            x: -width / 2 - room,
            y: -height / 2 - room,
            width: width + 2 * room,
            height: height + 2 * room,
          }}
          effects={props.effects!}
          at={moment.at}
        />
      )}
      {copies.map((copy, i) => (
        <g key={i} transform={transformOf(copy)} opacity={copy.opacity < 1 ? copy.opacity : undefined}>
          {copy.cut && <Cut id={`${id}-cut-${i}`} cut={copy.cut} box={box} room={room} />}
          <g clipPath={copy.cut ? `url(#${id}-cut-${i})` : undefined}>{picture}</g>
        </g>
      ))}
    </g>
  )
  // `part` is the box really covered, which `width` and `height` widen to be even around the
  // middle.
  return { content, width, height, part }
}
