export interface LutTable {
  title: string
  /** Entries on each axis; of a 1D table, all of them. */
  size: number
  domainMin: number[]
  domainMax: number[]
  /** Red, green and blue of each entry, in the order of the file. */
  data: Float32Array
  is1D?: boolean
  /** The blue axis runs fastest instead of the red one. */
  isBlueFirst?: boolean
  /** Curves through which colours go before. */
  shaper?: LutTable
}

type Rgb = [r: number, g: number, b: number]

const between = (from: number, to: number, share: number) => from + (to - from) * share

/** The colour that a table gives to another; channels from 0 to 1, what lies outside of its domain counts as its edge. */
export function lutColourAt(table: LutTable, given: readonly number[]): Rgb {
  const { size, data, domainMin, domainMax, is1D, isBlueFirst, shaper } = table
  const colour = shaper ? lutColourAt(shaper, given) : given
  const last = size - 1
  const places = colour.map((value, c) => {
    const width = domainMax[c]! - domainMin[c]!
    const at = width > 0 ? ((value - domainMin[c]!) / width) * last : 0
    return Math.min(last, Math.max(0, at))
  })
  const low = places.map((at) => Math.min(Math.floor(at), Math.max(0, last - 1)))
  const shares = places.map((at, c) => at - low[c]!)
  const next = last > 0 ? 1 : 0
  if (is1D) return low.map((i, c) => between(data[i * 3 + c]!, data[(i + next) * 3 + c]!, shares[c]!)) as Rgb

  const strides = isBlueFirst ? [size * size, size, 1] : [1, size, size * size]
  const start = low.reduce((sum, i, c) => sum + i * strides[c]!, 0)
  return [0, 1, 2].map((c) => {
    const at = (r: number, g: number, b: number) =>
      data[(start + next * (r * strides[0]! + g * strides[1]! + b * strides[2]!)) * 3 + c]!
    const row = (g: number, b: number) => between(at(0, g, b), at(1, g, b), shares[0]!)
    return between(
      between(row(0, 0), row(1, 0), shares[1]!),
      between(row(0, 1), row(1, 1), shares[1]!),
      shares[2]!,
    )
  }) as Rgb
}
