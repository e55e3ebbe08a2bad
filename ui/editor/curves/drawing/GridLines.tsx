interface GridLine {
  at: number
  label: string
}

interface GridLinesProps {
  left: number
  right: number
  top: number
  bottom: number
  /** Upright lines, by their x. */
  times: readonly GridLine[]
  /** Level lines, by their y. */
  values: readonly GridLine[]
  /** Labels stand beside the graph, or in it where it has no margins. */
  isInside?: boolean
}

/** The paper under a graph. */
export const GridLines = ({ left, right, top, bottom, times, values, isInside = false }: GridLinesProps) => (
  <g className="stroke-text/8 font-mono text-[9px]">
    {times.map(({ at, label }) => (
      <g key={at}>
        <line x1={at} x2={at} y1={top} y2={bottom} />
        <text
          x={isInside ? at + 4 : at}
          y={isInside ? bottom - 5 : bottom + 22}
          textAnchor={isInside ? 'start' : 'middle'}
          className="fill-muted stroke-none"
        >
          {label}
        </text>
      </g>
    ))}
    {values.map(({ at, label }) => (
      <g key={at}>
        <line x1={left} x2={right} y1={at} y2={at} />
        <text
          x={isInside ? left + 4 : left - 5}
          y={isInside ? at - 3 : at + 3}
          textAnchor={isInside ? 'start' : 'end'}
          className="fill-muted stroke-none"
        >
          {label}
        </text>
      </g>
    ))}
  </g>
)
