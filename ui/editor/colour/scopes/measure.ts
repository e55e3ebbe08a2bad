/** Rows from the top, four bytes a pixel. */
export type ScopeFrame = Readonly<Pick<ImageData, 'width' | 'height' | 'data'>>

export type ScopeChannel = 'luma' | 'red' | 'green' | 'blue'

/**
 * One bin for each code of a byte. Column counts are laid out in runs of this length, which
 * columnBins writes and renderDensityColumns reads.
 */
const LEVELS = 256

/**
 * The weights add up to 1, so white rounds to 255 and stays within its column's bins.
 */
const luma601 = (r: number, g: number, b: number) => 0.299 * r + 0.587 * g + 0.114 * b

/** How much a colour leans to blue and to red, about -1 to 1. */
export const rgbToUv = (r: number, g: number, b: number): [u: number, v: number] => [
  (-0.168736 * r - 0.331264 * g + 0.5 * b) / 128,
  (0.5 * r - 0.418688 * g - 0.081312 * b) / 128,
]

/** Where the colours of a test picture lie. */
export const VECTORSCOPE_TARGETS = [
  { label: 'R', uv: rgbToUv(191, 0, 0) },
  { label: 'Mg', uv: rgbToUv(191, 0, 191) },
  { label: 'B', uv: rgbToUv(0, 0, 191) },
  { label: 'Cy', uv: rgbToUv(0, 191, 191) },
  { label: 'G', uv: rgbToUv(0, 191, 0) },
  { label: 'Yl', uv: rgbToUv(191, 191, 0) },
]

/** Strengths of counts from 0 to 1, so that few pixels stay visible beside many. */
export function logIntensity(largest: number): (count: number) => number {
  // With a largest count of 999, a count of 9 still gets a third of full strength. A largest of 0
  // would divide by log(1) = 0, so the scale is 0 then.
  const scale = largest > 0 ? 1 / Math.log(1 + largest) : 0
  return (count) => Math.log(1 + count) * scale
}

function largestOf(counts: Uint32Array): number {
  let largest = 0
  for (let i = 0; i < counts.length; i++) if (counts[i]! > largest) largest = counts[i]!
  return largest
}

const FEW_LEVELS = 8

/** `max` is the count that fills the height: black bars and plain grounds go beyond it, else the picture's own tones lie flat. */
export function computeHistogram(pixels: Uint8ClampedArray) {
  const channels = [0, 1, 2].map(() => new Uint32Array(LEVELS)) as [Uint32Array, Uint32Array, Uint32Array]
  for (let i = 0; i + 2 < pixels.length; i += 4) for (let c = 0; c < 3; c++) channels[c]![pixels[i + c]!]!++
  // Takes the eighth largest count of each channel, so up to seven towering levels don't set the
  // height. With 9000 as the largest and 800 as the eighth, the height is 1000.
  const broad = 1.25 * Math.max(...channels.map((counts) => counts.toSorted().at(-FEW_LEVELS)!))
  const largest = Math.max(...channels.map(largestOf))
  // A picture with fewer than eight levels in each channel has a broad of 0 and falls back to its
  // largest count.
  return { channels, max: Math.min(largest, broad) || largest }
}

/**
 * Luma has no entry and is computed instead. Compare with undefined, as red's offset is 0.
 */
const OFFSETS: Partial<Record<ScopeChannel, number>> = { red: 0, green: 1, blue: 2 }

/** Counts the 256 levels of the first column, then those of the next. */
export function columnBins({ width, height, data }: ScopeFrame, columns: number, channel: ScopeChannel) {
  const counts = new Uint32Array(columns * LEVELS)
  const offset = OFFSETS[channel]
  // Where the bins of each pixel column begin: four pixels over two columns give 0, 0, 256, 256.
  // Worked out once, then used for all rows.
  const starts = Uint32Array.from({ length: width }, (_, x) => Math.floor((x * columns) / width) * LEVELS)
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const level =
        offset === undefined ? Math.round(luma601(data[i]!, data[i + 1]!, data[i + 2]!)) : data[i + offset]!
      counts[starts[x]! + level]!++
    }
  return { columns, counts, max: largestOf(counts) }
}

export function vectorscopeBins(pixels: Uint8ClampedArray, size: number, step: number) {
  const side = Math.max(1, Math.floor(size))
  const counts = new Uint32Array(side * side)
  // Greys have u and v of 0 and land here. On a side of 273 the middle is 136, and red (191, 0, 0)
  // goes to column 102, row 35; v is subtracted because rows count downwards.
  const middle = (side - 1) / 2
  const stride = 4 * Math.max(1, Math.floor(step))
  for (let i = 0; i + 2 < pixels.length; i += stride) {
    const [u, v] = rgbToUv(pixels[i]!, pixels[i + 1]!, pixels[i + 2]!)
    const column = Math.round(middle + u * middle)
    const row = Math.round(middle - v * middle)
    if (column >= 0 && row >= 0 && column < side && row < side) counts[row * side + column]!++
  }
  return { side, counts, max: largestOf(counts) }
}

export interface DensityLayer extends ReturnType<typeof columnBins> {
  color: readonly [r: number, g: number, b: number]
  offset?: number
}

/** Layers add up where they overlap. */
export function renderDensityColumns(layers: readonly DensityLayer[], width: number, height: number) {
  const pixels = new Uint8ClampedArray(width * height * 4)
  // Level 255 goes to the top row and 0 to the last. Below a height of 256, several levels share a
  // row and their light adds up.
  const rows = Array.from({ length: LEVELS }, (_, level) =>
    Math.round((1 - level / (LEVELS - 1)) * (height - 1)),
  )
  for (const { columns, counts, max, color, offset = 0 } of layers) {
    const [red, green, blue] = color
    const strengthOf = logIntensity(max)
    // Columns moved past either edge are skipped; they would otherwise appear in a neighbouring
    // row. At a width of 300, 100 columns with an offset of 250 draw only their first 50.
    for (let column = Math.max(0, -offset); column < Math.min(columns, width - offset); column++)
      for (let level = 0; level < LEVELS; level++) {
        const count = counts[column * LEVELS + level]!
        if (!count) continue
        const strength = strengthOf(count)
        const at = (rows[level]! * width + offset + column) * 4
        // The clamped array stops sums at 255. Pixels without a count keep an alpha of 0.
        pixels[at] = pixels[at]! + red * strength
        pixels[at + 1] = pixels[at + 1]! + green * strength
        pixels[at + 2] = pixels[at + 2]! + blue * strength
        pixels[at + 3] = 255
      }
  }
  return pixels
}
