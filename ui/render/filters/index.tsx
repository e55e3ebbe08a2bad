/** Pictures that a filter has made, over each other; the first lies at the bottom. */
export const Layered = ({ parts, result }: { parts: readonly string[]; result?: string }) => (
  <feMerge result={result}>
    {parts.map((part, i) => (
      <feMergeNode key={i} in={part} />
    ))}
  </feMerge>
)

/** A part of a filter, moved; what it bares at the edge stays as it was. The result is named after it. */
export const Moved = ({ from, by: [dx, dy] }: { from: string; by: readonly [number, number] }) => (
  <>
    <feOffset in={from} dx={dx} dy={dy} result={`${from}-offset`} />
    <Layered parts={[from, `${from}-offset`]} result={`${from}-moved`} />
  </>
)

interface TornProps {
  /** Pixels. */
  rows: readonly { y: number; height: number; dx: number }[]
  width: number
  result?: string
}

/** Moves rows of the picture sideways; what they bare stays as it was. */
export const Torn = ({ rows, width, result }: TornProps) => (
  <>
    {rows.map((row, i) => (
      <feOffset key={i} in="SourceGraphic" x={0} width={width} {...row} result={`row${i}`} />
    ))}
    <Layered parts={['SourceGraphic', ...rows.map((_, i) => `row${i}`)]} result={result} />
  </>
)
