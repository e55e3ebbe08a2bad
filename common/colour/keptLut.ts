import { keptFor } from '@/common/basics'
import { fnv1aHash32 } from '@/common/hash'
import { base64OfBytes, bytesOf } from '@/common/media'
import { type LutTable, lutColourAt } from './lutTable'

/** A table as projects keep it, so that it goes wherever they go. */
export interface KeptLut {
  /** Entries on each axis; 256 of a 1D table, one for each code. */
  size: number
  is1D?: boolean
  /** Red, green and blue of each entry as codes in base64, the red axis fastest. */
  codes: string
}

/** Finer tables look the same between their entries, and would weigh on every save. */
const LARGEST = 33

export function keptLut(table: LutTable): KeptLut {
  const size = table.is1D ? 256 : Math.min(table.size, LARGEST)
  const count = table.is1D ? size : size ** 3
  const codes = new Uint8ClampedArray(count * 3)
  const at = (i: number) => (size > 1 ? i / (size - 1) : 0)
  for (let i = 0; i < count; i++) {
    const place = table.is1D
      ? [at(i), at(i), at(i)]
      : [at(i % size), at(Math.floor(i / size) % size), at(Math.floor(i / size ** 2))]
    codes.set(
      lutColourAt(table, place).map((value) => value * 255),
      i * 3,
    )
  }
  return { size, ...(table.is1D && { is1D: true }), codes: base64OfBytes(new Uint8Array(codes.buffer)) }
}

/** By its content: the same file imported twice is kept once, and another of the same name replaces nothing. */
export const lutId = ({ size, codes }: KeptLut) => `lut-${size}-${fnv1aHash32(codes).toString(36)}`

/** Null for a table that a damaged project has only in part. */
export const openedLut = keptFor(({ size, is1D, codes }: KeptLut): LutTable | null => {
  const bytes = bytesOf(codes)
  if (bytes.length !== 3 * (is1D ? size : size ** 3)) return null
  const data = Float32Array.from(bytes, (code) => code / 255)
  return { title: '', size, is1D, domainMin: [0, 0, 0], domainMax: [1, 1, 1], data }
})
