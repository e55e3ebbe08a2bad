import type { Pixels } from './types'

const decoded = (v: number) => (v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4)
const encoded = (x: number) => (x <= 0.0031308 ? 12.92 * x : 1.055 * x ** (1 / 2.4) - 0.055)

const SRGB_DECODE_TABLE = Float64Array.from({ length: 256 }, (_, code) => decoded(code / 255))
const SRGB_ENCODE_TABLE = Uint8ClampedArray.from({ length: 4096 }, (_, i) =>
  Math.round(encoded(i / 4095) * 255),
)

const toLinear = Uint8ClampedArray.from(SRGB_DECODE_TABLE, (value) => Math.round(value * 255))
const fromLinear = Uint8ClampedArray.from(
  { length: 256 },
  (_, code) => SRGB_ENCODE_TABLE[Math.round((code / 255) * 4095)]!,
)

function mapInPlace({ data }: Pixels, table: Uint8ClampedArray) {
  for (let i = 0; i < data.length; i += 4) {
    data[i] = table[data[i]!]!
    data[i + 1] = table[data[i + 1]!]!
    data[i + 2] = table[data[i + 2]!]!
  }
}

export const decodeSrgbInPlace = (image: Pixels) => mapInPlace(image, toLinear)
export const encodeSrgbInPlace = (image: Pixels) => mapInPlace(image, fromLinear)
