import { packIndices } from './lzw'
import type { Palette } from './palette'

export * from './palette'

interface GifShape {
  width: number
  height: number
  palette: Palette
}

interface GifFrame {
  /** One entry of the palette for each pixel, row by row. */
  indices: Uint8Array
  /** In hundredths of a second. */
  delay: number
}

const text = (value: string) => Uint8Array.from(value, (letter) => letter.charCodeAt(0))
const short = (value: number) => [value & 0xff, (value >> 8) & 0xff]

const joined = (...parts: (Uint8Array | number[])[]): Uint8Array => {
  const bytes = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0))
  let at = 0
  for (const part of parts) {
    bytes.set(part, at)
    at += part.length
  }
  return bytes
}

/** Tables hold a power of two of colours, two at least. */
const tableBits = (palette: Palette) => Math.max(1, Math.ceil(Math.log2(palette.length / 3)))

/** The beginning of an animation. `loop` 0 plays it for ever. */
export function gifHead({ width, height, palette }: GifShape, loop = 0): Uint8Array {
  const bits = tableBits(palette)
  const table = new Uint8Array(3 << bits)
  table.set(palette)
  return joined(
    text('GIF89a'),
    [...short(width), ...short(height), 0x80 | ((bits - 1) << 4) | (bits - 1), 0, 0],
    table,
    [0x21, 0xff, 0x0b],
    text('NETSCAPE2.0'),
    [3, 1, ...short(loop), 0],
  )
}

export function gifFrame({ width, height, palette }: GifShape, { indices, delay }: GifFrame): Uint8Array {
  const bits = Math.max(2, tableBits(palette))
  return joined(
    [0x21, 0xf9, 4, 0, ...short(delay), 0, 0],
    [0x2c, 0, 0, 0, 0, ...short(width), ...short(height), 0],
    [bits],
    packIndices(indices, bits),
  )
}

export const GIF_END = Uint8Array.of(0x3b)

/** A whole file; long animations are rather written piece by piece. */
export const encodeGif89a = (shape: GifShape, frames: readonly GifFrame[], loop = 0): Uint8Array =>
  joined(gifHead(shape, loop), ...frames.map((frame) => gifFrame(shape, frame)), GIF_END)

/**
 * How long each frame stands, in hundredths of a second. Rates that these can't tell alternate, so that the
 * animation keeps its length.
 */
export const gifDelay = (frame: number, fps: number) =>
  Math.round(((frame + 1) * 100) / fps) - Math.round((frame * 100) / fps)
