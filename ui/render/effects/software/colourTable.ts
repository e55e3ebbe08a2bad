import type { Pixels } from '../types'

/** Codes between two entries; the four of a cell then weigh 4 together, which three channels in one number allow. */
const STEP = 4
const SIDE = 65
const STRIDES = [1, SIDE, SIDE * SIDE] as const
const FARTHEST = STRIDES[0] + STRIDES[1] + STRIDES[2]

export interface ColourTable {
  /** The colours of all entries, each channel 10 bits apart, followed by some that count nothing. */
  entries: Int32Array
  /** The new codes of red, green and blue in their places, where none depends on another. */
  codes: readonly [Int32Array, Int32Array, Int32Array] | null
}

/** A picture with the colour of every entry, and a row of all greys: whatever is drawn over it becomes a table. */
export function entriesPicture(): Pixels {
  const data = new Uint8ClampedArray((SIDE + 1) * SIDE * SIDE * 4)
  for (let i = 0; i < data.length / 4; i++) {
    const grey = i - SIDE ** 3
    for (const [c, stride] of STRIDES.entries())
      data[i * 4 + c] = grey < 0 ? (Math.floor(i / stride) % SIDE) * STEP : grey
    data[i * 4 + 3] = 255
  }
  return { width: SIDE * SIDE, height: SIDE + 1, data }
}

export function colourTable({ data }: Pixels): ColourTable {
  const entries = new Int32Array(SIDE ** 3 + FARTHEST)
  for (let i = 0; i < SIDE ** 3; i++)
    entries[i] = data[i * 4]! | (data[i * 4 + 1]! << 10) | (data[i * 4 + 2]! << 20)
  const codesOf = (c: number) =>
    Int32Array.from({ length: 256 }, (_, code) => data[(SIDE ** 3 + code) * 4 + c]! << (8 * c))
  return { entries, codes: areChannelsApart(data) ? [codesOf(0), codesOf(1), codesOf(2)] : null }
}

function areChannelsApart(data: Uint8ClampedArray): boolean {
  for (let blue = 0, i = 0; blue < SIDE; blue++)
    for (let green = 0; green < SIDE; green++)
      for (let red = 0; red < SIDE; red++, i += 4)
        if (
          data[i] !== data[red * 4] ||
          data[i + 1] !== data[green * STRIDES[1] * 4 + 1] ||
          data[i + 2] !== data[blue * STRIDES[2] * 4 + 2]
        )
          return false
  return true
}

/** For each channel and code: the entry at or below it, and in the lowest six bits how far above that it is. */
const places = STRIDES.map((stride, c) =>
  Int32Array.from({ length: 256 }, (_, code) => {
    // The last entry is white itself, one code nearer than the others.
    const [entry, above] = code === 255 ? [SIDE - 1, 0] : code === 254 ? [63, 3] : [code >> 2, code & 3]
    return (entry * stride * 64) | (above << (2 * c))
  }),
) as [Int32Array, Int32Array, Int32Array]

/**
 * From the entry below to the farthest corner of its cell by way of two others, the largest distance first: for each
 * set of distances, the weights of the four and the offsets of the two.
 */
const ways = new Int32Array(64 * 8)
for (let k = 0; k < 64; k++) {
  const [first, second, third] = STRIDES.map((stride, c) => ({ stride, above: (k >> (2 * c)) & 3 })).sort(
    (a, b) => b.above - a.above,
  ) as [
    { stride: number; above: number },
    { stride: number; above: number },
    { stride: number; above: number },
  ]
  ways.set(
    [
      STEP - first.above,
      first.above - second.above,
      second.above - third.above,
      third.above,
      first.stride,
      first.stride + second.stride,
    ],
    k * 8,
  )
}

/** Half a code in each channel, to round instead of cutting off. */
const HALF = 2 | (2 << 10) | (2 << 20)

/** Changes every colour of a picture in place; alpha stays. */
export function applyColourTable({ data }: Pixels, { entries, codes }: ColourTable) {
  const pixels = new Uint32Array(data.buffer, data.byteOffset, data.length / 4)
  if (codes) applyCodes(pixels, codes)
  else applyEntries(pixels, entries)
}

function applyCodes(pixels: Uint32Array, [reds, greens, blues]: NonNullable<ColourTable['codes']>) {
  for (let i = 0; i < pixels.length; i++) {
    const pixel = pixels[i]!
    pixels[i] =
      reds[pixel & 255]! | greens[(pixel >> 8) & 255]! | blues[(pixel >> 16) & 255]! | (pixel & 0xff000000)
  }
}

function applyEntries(pixels: Uint32Array, table: Int32Array) {
  const [reds, greens, blues] = places
  let last = -1
  let changed = 0
  for (let i = 0; i < pixels.length; i++) {
    const pixel = pixels[i]! & 0xffffff
    if (pixel !== last) {
      last = pixel
      const place = reds[pixel & 255]! + greens[(pixel >> 8) & 255]! + blues[pixel >> 16]!
      const entry = place >> 6
      const way = (place & 63) << 3
      const sum =
        (Math.imul(ways[way]!, table[entry]!) +
          Math.imul(ways[way + 1]!, table[entry + ways[way + 4]!]!) +
          Math.imul(ways[way + 2]!, table[entry + ways[way + 5]!]!) +
          Math.imul(ways[way + 3]!, table[entry + FARTHEST]!) +
          HALF) |
        0
      changed = ((sum >> 2) & 0xff) | ((sum >> 4) & 0xff00) | ((sum >> 6) & 0xff0000)
    }
    pixels[i] = changed | (pixels[i]! & 0xff000000)
  }
}
