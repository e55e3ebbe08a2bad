/** How the rows or columns of a placed picture come from those of its source. */
export interface Axis {
  /** The first one in the film. */
  from: number
  count: number
  /** Source places that each one is mixed from, the first of all, then the second of all and so on. */
  places: Int32Array[]
  weights: Float32Array[]
  /** How much of each one the picture covers, 0 to 1: edges seldom lie between two pixels. */
  covered: Float32Array
}

const emptyAxis = (from: number, count: number, mixed: number): Axis => ({
  from,
  count,
  covered: new Float32Array(count),
  places: Array.from({ length: mixed }, () => new Int32Array(count)),
  weights: Array.from({ length: mixed }, () => new Float32Array(count)),
})

/** As the browser draws pictures of any size: between the two pixels that are next to a pixel's middle. */
export function axisOf(start: number, length: number, source: number, film: number): Axis {
  const from = Math.max(0, Math.floor(start))
  const to = Math.min(film, Math.ceil(start + length))
  const axis = emptyAxis(from, Math.max(0, to - from), 2)
  const [near, far] = axis.weights
  const inside = (place: number) => Math.min(source - 1, Math.max(0, place))
  for (let i = 0; i < axis.count; i++) {
    const at = from + i
    const covered = Math.min(at + 1, start + length) - Math.max(at, start)
    const place = ((at + 0.5 - start) / length) * source - 0.5
    const first = Math.floor(place)
    axis.covered[i] = covered
    axis.places[0]![i] = inside(first)
    axis.places[1]![i] = inside(first + 1)
    near![i] = covered * (1 - place + first)
    far![i] = covered * (place - first)
  }
  return axis
}

/** The same for colours, which are stored once for two pixels. */
export function colourAxisOf({ from, count, places, weights, covered }: Axis): Axis {
  const first = from >> 1
  const axis = emptyAxis(first, count > 0 ? ((from + count + 1) >> 1) - first : 0, 4)
  for (let i = 0; i < count; i++) {
    const [at, side] = [((from + i) >> 1) - first, (from + i) & 1]
    axis.covered[at]! += covered[i]! / 2
    for (const part of [0, 1]) {
      axis.places[2 * side + part]![at] = places[part]![i]! >> 1
      axis.weights[2 * side + part]![at] = weights[part]![i]! / 2
    }
  }
  return axis
}
