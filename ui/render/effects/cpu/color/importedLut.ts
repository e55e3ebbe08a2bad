/*
 * Applies a stored lookup table to a copy of the picture, mixed with the original by intensity.
 * The table is found in the frame by its id and opened; its kind then decides between reading one
 * entry per channel and blending the cube entries around a colour. Either way the change is
 * written in place, pixel by pixel, and leaves alpha alone.
 */
import { type LutTable, openedLut } from '@/common/colour'
import { copyPixels } from '../../pixels'
import type { CpuFrame, Pixels } from '../../types'

/** For each code: the entry at or below it, and how far above that it is. */
function placesOn(size: number) {
  const last = Math.max(1, size - 1)
  const entries = new Int32Array(256)
  const above = new Float32Array(256)
  for (let code = 0; code < 256; code++) {
    // Held one below the last entry, so that there is a neighbour above to blend with: at size 33,
    // code 255 gives entry 31 and a distance of 1.
    entries[code] = Math.min(last - 1, Math.floor((code * last) / 255))
    above[code] = (code * last) / 255 - entries[code]!
  }
  return { entries, above }
}

type Change = (data: Uint8ClampedArray, i: number, intensity: number) => void

/** Written out, since it runs for every pixel: between the eight entries around a colour. */
function changeByCube({ data: table, size }: LutTable): Change {
  const { entries, above } = placesOn(size)
  // Red runs fastest in the table, then green, then blue, with three numbers to an entry.
  const [green, blue] = [3 * size, 3 * size * size]
  return (data, i, intensity) => {
    const [r, g, b] = [data[i]!, data[i + 1]!, data[i + 2]!]
    const start = 3 * entries[r]! + green * entries[g]! + blue * entries[b]!
    const [x, y, z] = [above[r]!, above[g]!, above[b]!]
    for (let c = 0; c < 3; c++) {
      const at = start + c
      const low = table[at]! + (table[at + 3]! - table[at]!) * x
      const front = table[at + green]! + (table[at + green + 3]! - table[at + green]!) * x
      const far = at + blue
      const back = table[far]! + (table[far + 3]! - table[far]!) * x
      const end = table[far + green]! + (table[far + green + 3]! - table[far + green]!) * x
      const near = low + (front - low) * y
      const value = near + (back + (end - back) * y - near) * z
      data[i + c] = data[i + c]! + (value * 255 - data[i + c]!) * intensity
    }
  }
}

/**
 * The code itself is the row, so this needs a table of 256 rows.
 */
const changeByCodes =
  ({ data: table }: LutTable): Change =>
  (data, i, intensity) => {
    for (let c = 0; c < 3; c++) {
      const code = data[i + c]!
      data[i + c] = code + (table[code * 3 + c]! * 255 - code) * intensity
    }
  }

/** A table that was imported from a file, at its strength from 0 to 1. */
export function applyImportedLut(
  image: Pixels,
  { table: id, intensity }: { table: string; intensity: number },
  { lutTables }: CpuFrame,
): Pixels {
  const kept = lutTables?.[id]
  const table = kept && openedLut(kept)
  // Written as a negation so that a strength of NaN also leaves the image as it is.
  if (!table || table.size < 2 || !(intensity > 0)) return image
  const change = table.is1D ? changeByCodes(table) : changeByCube(table)
  const out = copyPixels(image)
  for (let i = 0; i < out.data.length; i += 4) change(out.data, i, intensity)
  return out
}
