import type { Size } from '@/common/geometry'
import { type Axis, axisOf, colourAxisOf } from './axis'

/** Raw pictures as films store them: brightness of each pixel, then two colours of each four. Sides are even. */
export const bytesOf = ({ width, height }: Size) => (width * height * 3) / 2

/** A number for each place; two bytes each in films with more light than usual. */
export type Samples = Uint8Array | Uint16Array

interface Plane extends Size {
  bytes: Samples
}

/** Brightness first. */
export function planesOf(bytes: Samples, { width, height }: Size): [Plane, Plane, Plane] {
  const pixels = width * height
  const colour = (from: number) => ({
    width: width / 2,
    height: height / 2,
    bytes: bytes.subarray(from, from + pixels / 4),
  })
  return [{ width, height, bytes: bytes.subarray(0, pixels) }, colour(pixels), colour((pixels * 5) / 4)]
}

/** Enough for all source rows that one row of a film is mixed from. */
const KEPT_ROWS = 8

function mixPlane(film: Plane, source: Plane, columns: Axis, rows: Axis, opacity: number) {
  const { count, places, weights, covered } = columns
  const kept = Array.from({ length: KEPT_ROWS }, () => ({ row: -1, values: new Float32Array(count) }))
  /** A source row in the film's columns. */
  const rowAt = (row: number) => {
    const found = kept[row % KEPT_ROWS]!
    const { values } = found
    if (found.row === row) return values
    found.row = row
    const start = row * source.width
    const { bytes } = source
    values.fill(0)
    for (const [part, place] of places.entries()) {
      const weight = weights[part]!
      for (let i = 0; i < count; i++) values[i]! += weight[i]! * bytes[start + place[i]!]!
    }
    return values
  }
  const mixed = new Float32Array(count)
  for (let y = 0; y < rows.count; y++) {
    mixed.fill(0)
    for (const [part, place] of rows.places.entries()) {
      const weight = rows.weights[part]![y]! * opacity
      if (weight === 0) continue
      const values = rowAt(place[y]!)
      for (let i = 0; i < count; i++) mixed[i]! += weight * values[i]!
    }
    const hidden = rows.covered[y]! * opacity
    const start = (rows.from + y) * film.width + columns.from
    const { bytes } = film
    for (let i = 0; i < count; i++)
      bytes[start + i] = bytes[start + i]! * (1 - hidden * covered[i]!) + mixed[i]! + 0.5
  }
}

export function createPlacing(
  film: Size,
  source: Size,
  [x, y, width, height]: readonly [number, number, number, number],
) {
  const isWhole = [x, y, width - film.width, height - film.height].every((miss) => Math.abs(miss) < 1e-3)
  const isSame = isWhole && source.width === film.width && source.height === film.height
  const columns = axisOf(x, width, source.width, film.width)
  const rows = axisOf(y, height, source.height, film.height)
  const axes = [columns, rows] as const
  const colours = [colourAxisOf(columns), colourAxisOf(rows)] as const
  return (target: Samples, picture: Samples, opacity: number) => {
    if (isSame && opacity === 1) return target.set(picture)
    if (isSame) {
      const share = Math.round(opacity * 65_536)
      for (let i = 0; i < target.length; i++)
        target[i]! += ((picture[i]! - target[i]!) * share + 32_768) >> 16
      return
    }
    const from = planesOf(picture, source)
    for (const [i, plane] of planesOf(target, film).entries())
      mixPlane(plane, from[i]!, ...(i === 0 ? axes : colours), opacity)
  }
}

/** Brightness and colours of a colour of the page, each as a share of its range, around 0. */
export function yuvOf(red: number, green: number, blue: number): [number, number, number] {
  const light = 0.2126 * red + 0.7152 * green + 0.0722 * blue
  return [
    (219 / 255) * light,
    ((224 / 255) * (blue - light)) / 1.8556,
    ((224 / 255) * (red - light)) / 1.5748,
  ]
}

/** The same as an ordinary film stores them. */
export function codesOf([red, green, blue]: readonly number[]): number[] {
  const [light, ...colours] = yuvOf(red!, green!, blue!)
  return [16 + light, ...colours.map((colour) => 128 + colour)].map(Math.round)
}

export function fillPlanes(target: Samples, size: Size, codes: readonly number[]) {
  for (const [i, { bytes }] of planesOf(target, size).entries()) bytes.fill(codes[i]!)
}

export const fillPicture = (target: Uint8Array, size: Size, colour: readonly number[]) =>
  fillPlanes(target, size, codesOf(colour))
