/** Red, green and blue of each entry, one after another. */
export type Palette = Uint8Array

const SAMPLES = 100_000

/** How many colours of each of `frames` pictures a palette is made from: all of a film count alike. */
export const samplesEach = (frames: number) => Math.max(1, Math.floor(SAMPLES / Math.max(1, frames)))

/** Takes evenly spread colours out of a picture of three bytes a pixel. */
export function sampleColours(picture: Uint8Array, count: number): Uint8Array {
  const pixels = Math.floor(picture.length / 3)
  const taken = Math.min(pixels, count)
  const samples = new Uint8Array(taken * 3)
  for (let i = 0; i < taken; i++) {
    const at = Math.floor((i * pixels) / taken) * 3
    samples.set(picture.subarray(at, at + 3), i * 3)
  }
  return samples
}

function widestChannel(colours: Uint8Array, order: Uint32Array): number {
  const least = [255, 255, 255]
  const most = [0, 0, 0]
  for (const at of order) {
    for (let channel = 0; channel < 3; channel++) {
      const value = colours[at + channel]!
      if (value < least[channel]!) least[channel] = value
      if (value > most[channel]!) most[channel] = value
    }
  }
  const ranges = most.map((value, channel) => value - least[channel]!)
  return ranges.indexOf(Math.max(...ranges))
}

function meanOf(colours: Uint8Array, order: Uint32Array): [number, number, number] {
  const sum: [number, number, number] = [0, 0, 0]
  for (const at of order)
    for (let channel = 0; channel < 3; channel++) sum[channel]! += colours[at + channel]!
  const count = order.length || 1
  return [Math.round(sum[0] / count), Math.round(sum[1] / count), Math.round(sum[2] / count)]
}

/** Halves the colours where they differ most, again and again, and takes the mean of each part. */
export function buildGifPalette(colours: Uint8Array, count: number): Palette {
  const palette = new Uint8Array(count * 3)
  let filled = 0
  const cut = (order: Uint32Array, depth: number) => {
    if (filled === count) return
    if (depth === 0 || order.length <= 1) {
      palette.set(meanOf(colours, order), filled++ * 3)
      return
    }
    const channel = widestChannel(colours, order)
    order.sort((one, other) => colours[one + channel]! - colours[other + channel]!)
    const middle = Math.floor(order.length / 2)
    cut(order.subarray(0, middle), depth - 1)
    cut(order.subarray(middle), depth - 1)
  }
  cut(
    Uint32Array.from({ length: Math.floor(colours.length / 3) }, (_, i) => i * 3),
    Math.ceil(Math.log2(count)),
  )
  return palette
}

/** The entry that is nearest to a colour; the first one of several. */
export function nearestPaletteIndex(r: number, g: number, b: number, palette: Palette): number {
  let nearest = 0
  let least = Number.POSITIVE_INFINITY
  for (let at = 0; at < palette.length; at += 3) {
    const distance = (r - palette[at]!) ** 2 + (g - palette[at + 1]!) ** 2 + (b - palette[at + 2]!) ** 2
    if (distance < least) {
      least = distance
      nearest = at / 3
    }
  }
  return nearest
}

const UNKNOWN = -1

/** Gives each pixel its entry of the palette. Colours that were looked up once are remembered. */
export function createPaletteMapper(palette: Palette, { dithering = true } = {}) {
  const known = new Int16Array(1 << 24).fill(UNKNOWN)
  const indexOf = (r: number, g: number, b: number) => {
    const colour = (r << 16) | (g << 8) | b
    const index = known[colour]!
    return index === UNKNOWN ? (known[colour] = nearestPaletteIndex(r, g, b, palette)) : index
  }

  function mapPlain(picture: Uint8Array) {
    const indices = new Uint8Array(Math.floor(picture.length / 3))
    for (let i = 0, at = 0; i < indices.length; i++, at += 3)
      indices[i] = indexOf(picture[at]!, picture[at + 1]!, picture[at + 2]!)
    return indices
  }

  /** What a pixel's colour is wrong by goes to the pixels right of it and below, in sixteenths. */
  function ditherToPalette(picture: Uint8Array, width: number) {
    const indices = new Uint8Array(Math.floor(picture.length / 3))
    const row = (width + 2) * 3
    let here = new Float32Array(row)
    let below = new Float32Array(row)
    const colour = [0, 0, 0]
    for (let i = 0, x = 0; i < indices.length; i++) {
      const error = (x + 1) * 3
      for (let channel = 0; channel < 3; channel++) {
        const wanted = Math.round(picture[i * 3 + channel]! + here[error + channel]!)
        colour[channel] = wanted < 0 ? 0 : wanted > 255 ? 255 : wanted
      }
      const index = indexOf(colour[0]!, colour[1]!, colour[2]!)
      indices[i] = index
      for (let channel = 0; channel < 3; channel++) {
        const off = (colour[channel]! - palette[index * 3 + channel]!) / 16
        here[error + 3 + channel]! += off * 7
        below[error - 3 + channel]! += off * 3
        below[error + channel]! += off * 5
        below[error + 3 + channel]! += off
      }
      if (++x < width) continue
      x = 0
      ;[here, below] = [below, here]
      below.fill(0)
    }
    return indices
  }

  return (picture: Uint8Array, width: number) =>
    dithering ? ditherToPalette(picture, width) : mapPlain(picture)
}

/** How far a colour may be from white or black to count as such. */
const NEAR = 8

/**
 * Gives a palette the white and the black of its pictures. Titles are few pixels, whose white is lost in a mean, and
 * no mixture of a palette's colours is brighter than these.
 */
export function withBlackAndWhite(palette: Palette, colours: Uint8Array): Palette {
  const whole = palette.slice()
  for (const end of [0, 255]) {
    const isEnd = (value: number | undefined) => Math.abs(value! - end) <= NEAR
    for (let at = 0; at < colours.length; at += 3) {
      if (!isEnd(colours[at]) || !isEnd(colours[at + 1]) || !isEnd(colours[at + 2])) continue
      const nearest = 3 * nearestPaletteIndex(end, end, end, whole)
      whole.fill(end, nearest, nearest + 3)
      break
    }
  }
  return whole
}
