/*
 * Draws the grid, thirds, centre cross, safe frames, caption zone and the user's own guides as one
 * SVG laid over the preview. Its viewBox is in canvas pixels, so a position such as width / 3
 * serves as it is, while strokes, dashes and letters are multiplied by unit to keep their size on
 * the screen. Each group has its own condition in the editor's state, and small builders turn a
 * position or an inset into elements.
 */
import { pick } from '@/common/basics'
import { ACTION_SAFE_INSET, TITLE_SAFE_INSET } from '@/common/geometry'
import type { EditorState } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useEditorSelector } from '@/ui/editor/state'

export interface GuidesProps {
  width: number
  height: number
  /** Canvas pixels that show as one on the screen. */
  unit: number
}

/**
 * Returns a new object at each call, so it is read with shallowEqual; compared by identity, it
 * would seem changed every time.
 */
const selectGuides = (state: EditorState) => ({
  ...pick(state, ['safeAreas', 'showSafeMargins', 'gridVisible', 'gridSpacing', 'guides']),
  hasCaptionZone: state.captionSafeZoneVisible,
})

/**
 * Multiples of step strictly between 0 and end, so that no line falls on the frame's edge: a step
 * of 100 gives 100 to 900 for an end of 1000. A step of 0 gives none, where the division would ask
 * for an endless array.
 */
const stepsBelow = (step: number, end: number) =>
  step > 0 ? Array.from({ length: Math.max(0, Math.ceil(end / step) - 1) }, (_, i) => (i + 1) * step) : []

/** Lines that help to place things, to be seen over dark and bright pictures; none of them is part of the film. */
export function Guides({ width, height, unit }: GuidesProps) {
  const { safeAreas, showSafeMargins, gridVisible, gridSpacing, guides, hasCaptionZone } = useEditorSelector(
    selectGuides,
    shallowEqual,
  )
  // The position is the key, so a list must not hold one twice; the user's guides may, as each
  // stands in a group keyed by its id.
  const column = (x: number, look: string, dash?: string) => (
    <line key={`x${x}`} x1={x} x2={x} y1={0} y2={height} className={look} strokeDasharray={dash} />
  )
  const row = (y: number, look: string, dash?: string) => (
    <line key={`y${y}`} x1={0} x2={width} y1={y} y2={y} className={look} strokeDasharray={dash} />
  )
  const dash = (...lengths: number[]) => lengths.map((length) => length * unit).join(' ')
  // The inset is a share of each side: 0.1 on 1920 x 1080 gives a frame at 192, 108 of 1536 x 864.
  const safeFrame = (inset: number, label: string, stroke: string, fill: string) => (
    <g key={label}>
      <rect
        x={width * inset}
        y={height * inset}
        width={width * (1 - 2 * inset)}
        height={height * (1 - 2 * inset)}
        className={stroke}
        strokeDasharray={dash(6, 4)}
      />
      <text
        x={width * inset + 4 * unit}
        y={height * (1 - inset) - 5 * unit}
        fontSize={10 * unit}
        className={`stroke-none ${fill}`}
      >
        {label}
      </text>
    </g>
  )
  const crossDash = dash(6, 8)
  // Later elements are painted over earlier ones, so the user's guides end up on top of the grid.
  // Shapes inherit the missing fill and the stroke width from here, which is why the labels switch
  // their stroke off.
  return (
    <svg
      aria-hidden="true"
      data-testid="guides"
      viewBox={`0 0 ${width} ${height}`}
      className="pointer-events-none absolute inset-0 z-[99989] size-full fill-none"
      strokeWidth={unit}
    >
      {gridVisible && (
        <>
          {stepsBelow(gridSpacing, width).map((x) => column(x, 'stroke-accent/25'))}
          {stepsBelow(gridSpacing, height).map((y) => row(y, 'stroke-accent/25'))}
        </>
      )}
      {safeAreas?.ruleOfThirds && (
        <>
          {[width / 3, (2 * width) / 3].map((x) => column(x, 'stroke-accent/80'))}
          {[height / 3, (2 * height) / 3].map((y) => row(y, 'stroke-accent/80'))}
        </>
      )}
      {safeAreas?.centerCross && (
        <>
          {column(width / 2, 'stroke-accent', crossDash)}
          {row(height / 2, 'stroke-accent', crossDash)}
          <circle
            cx={width / 2}
            cy={height / 2}
            r={3 * unit}
            className="stroke-surface/60"
            strokeWidth={3 * unit}
          />
          <circle cx={width / 2} cy={height / 2} r={3 * unit} className="stroke-accent" />
        </>
      )}
      {(showSafeMargins || safeAreas?.actionSafe) &&
        safeFrame(ACTION_SAFE_INSET, 'Action-Safe', 'stroke-warning', 'fill-warning')}
      {(showSafeMargins || safeAreas?.titleSafe) &&
        safeFrame(TITLE_SAFE_INSET, 'Title-Safe', 'stroke-success', 'fill-success')}
      {hasCaptionZone && (
        <>
          <rect
            x={0.05 * width}
            y={0.05 * height}
            width={0.9 * width}
            height={0.87 * height}
            className="stroke-accent"
            strokeDasharray={dash(2, 4)}
          />
          <text
            x={0.05 * width + 4 * unit}
            y={0.05 * height + 13 * unit}
            fontSize={10 * unit}
            className="fill-accent stroke-none"
          >
            Untertitel
          </text>
        </>
      )}
      {guides?.map(({ id, orientation, position }) => (
        <g key={id}>{(orientation === 'vertical' ? column : row)(position, 'stroke-accent/70')}</g>
      ))}
    </svg>
  )
}
