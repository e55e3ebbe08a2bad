/*
 * Draws the graph from a finished plot and holds no state of its own. Curves are sampled over the
 * whole duration through `valueAt` or `speedAt`, and the plot turns times and values into pixels.
 * The order of the layers matters, as later ones cover earlier ones: grid, faint hidden curves,
 * visible curves, handles of the active one, then markers. The group ignores the pointer, so
 * events reach the element around it, which finds its targets by position.
 */
import { hundredths } from '@/common/basics'
import { isInClip } from '@/common/project'
import { cx } from '@/ui/shell/kit'
import { GridLines } from '../drawing/GridLines'
import { HandleArm } from '../drawing/HandleArm'
import { colourOf, type KeyframeLists, keyOf, numberOf, speedAt, valueAt } from './curves'
import { Marker } from './Marker'
import { GRAPH_MARGINS, type GraphMode, handlesOf, type Plot, speedUnit, timeLines, valueLines } from './plot'

const SAMPLES = 200
/**
 * Curves that only show faintly in the background make do with fewer points.
 */
const HIDDEN_SAMPLES = 120

export interface GraphCurvesProps {
  plot: Plot
  curves: KeyframeLists
  visible: readonly string[]
  active: string | null
  mode: GraphMode
  /**
   * Selected, hovered and dragged keyframes are all given as keys made by `keyOf`.
   */
  selection: ReadonlySet<string>
  hovered: string | null
  dragged: string | null
}

/**
 * Samples at even steps from 0 to the duration, both ends included: 200 samples over 5 seconds
 * give 201 points, 0.025 seconds apart. A sudden jump therefore shows as a slope one step wide.
 * Tenths of a pixel keep the string short.
 */
function line({ plot, curves, mode }: GraphCurvesProps, property: string, samples: number): string {
  const points = Array.from({ length: samples + 1 }, (_, i) => {
    const time = (i / samples) * plot.duration
    const value =
      mode === 'speed' ? speedAt(curves, property, time, plot.duration) : valueAt(curves, property, time)
    return `${plot.xOf(time).toFixed(1)},${plot.yOf(value).toFixed(1)}`
  })
  return points.join(' ')
}

function Grid({ plot, mode, active }: GraphCurvesProps) {
  const [left, right] = [plot.xOf(0), plot.xOf(plot.duration)]
  const { top } = GRAPH_MARGINS
  const bottom = plot.height - GRAPH_MARGINS.bottom
  // Curves share one scale, so its labels take the unit of the active property.
  const unit = mode === 'speed' ? speedUnit(active) : ''
  return (
    <>
      <GridLines
        {...{ left, right, top, bottom }}
        times={timeLines(plot.duration).map((time) => ({ at: plot.xOf(time), label: `${time.toFixed(1)}s` }))}
        values={valueLines(plot.range).map((value) => ({
          at: plot.yOf(value),
          label: `${hundredths(value)}${unit}`,
        }))}
      />
      <rect
        x={left}
        y={top}
        width={right - left}
        height={bottom - top}
        className="fill-none stroke-text/15"
      />
    </>
  )
}

function Curve({ property, ...props }: GraphCurvesProps & { property: string }) {
  const { plot, mode } = props
  const isActive = property === props.active
  const points = line(props, property, SAMPLES)
  // The speed area is closed along this level: it starts at zero on the left edge, follows the
  // curve and comes back down to zero on the right.
  const zero = plot.yOf(0)
  return (
    <g style={{ color: colourOf(property) }}>
      {mode === 'speed' && (
        <polygon
          points={`${plot.xOf(0)},${zero} ${points} ${plot.xOf(plot.duration)},${zero}`}
          fill="currentColor"
          opacity={isActive ? 0.15 : 0.05}
        />
      )}
      <polyline
        points={points}
        fill="none"
        stroke="currentColor"
        strokeWidth={isActive ? 2 : 1}
        opacity={isActive ? 1 : 0.5}
      />
    </g>
  )
}

function Handles({ plot, curves, active }: GraphCurvesProps) {
  if (!active) return null
  const spotOf = ({ time, value }: { time: number; value: number }) => ({
    x: plot.xOf(time),
    y: plot.yOf(value),
  })
  // One keyframe index can occur with both sides, so the key needs the side as well.
  return handlesOf(curves, active).map(({ index, side, end, ...handle }) => (
    <HandleArm
      key={`${index}${side}`}
      data-handle={`${index} ${side}`}
      at={spotOf(handle)}
      from={spotOf(end)}
      colour={colourOf(active)}
    />
  ))
}

/** Everything that the graph shows; the pointer is handled around it. */
export function GraphCurves(props: GraphCurvesProps) {
  const { plot, curves, visible, active, selection, hovered, dragged } = props
  // A visible property may have no keyframes; leaving it out here is what allows the lookups
  // without a check further down.
  const shown = visible.filter((property) => curves[property])
  // A long clip may have thousands of keyframes: one for each pixel is marked.
  const marked = new Set<string>()
  return (
    <g className="pointer-events-none">
      <Grid {...props} />
      {active &&
        Object.keys(curves)
          .filter((property) => !visible.includes(property))
          .map((property) => (
            <polyline
              key={property}
              points={line(props, property, HIDDEN_SAMPLES)}
              className="fill-none stroke-muted opacity-15"
              strokeDasharray="4 4"
            />
          ))}
      {shown.map((property) => (
        <Curve key={property} {...props} property={property} />
      ))}
      {active && visible.includes(active) && <Handles {...props} />}
      {shown.map((property) => (
        <g key={property} data-curve={property} className={cx(property !== active && 'opacity-80')}>
          {curves[property]!.map((keyframe, index) => {
            // Skipped here and not filtered out beforehand, since that would shift the indices and
            // with them the keys.
            if (!isInClip(plot, keyframe)) return null
            const key = keyOf({ property, index })
            const isSelected = selection.has(key)
            // The property is part of the place, so keyframes of different curves never hide one
            // another. Two of posX at 210.2 and 209.8 both round to `posX 210`, and the second is
            // left out.
            const place = `${property} ${Math.round(plot.xOf(keyframe.time))}`
            // A selected keyframe is drawn even where the pixel is taken, or part of the selection
            // would be invisible.
            if (marked.has(place) && !isSelected) return null
            marked.add(place)
            return (
              <Marker
                key={key}
                x={plot.xOf(keyframe.time)}
                y={plot.yOf(numberOf(keyframe.value))}
                easing={keyframe.easing ?? 'linear'}
                colour={colourOf(property)}
                size={key === dragged ? 9 : key === hovered ? 8 : 7}
                isLit={isSelected || key === hovered || key === dragged}
                isSelected={isSelected}
              />
            )
          })}
        </g>
      ))}
    </g>
  )
}
