import type { Size } from '@/common/geometry'
import { planesOf, type Samples, yuvOf } from './planes'

/** Part of a film's picture in which something stands still over whatever moves. */
export interface StillLayer extends Size {
  /** Even, as both sides are. */
  x: number
  y: number
  planes: {
    /** What the layer adds to a pixel, 255 times. */
    added: Uint16Array<ArrayBuffer>
    /** How much of what lies below shines through, of 255. */
    through: Uint8Array<ArrayBuffer>
  }[]
}

const PIXEL_BYTES = 4
/** Of a colour's bytes, which begin with blue. */
const [BLUE, GREEN, RED] = [0, 1, 2]

/** A small part with even edges outside of which nothing is drawn, nor in its last colours: FFmpeg blurs those. */
function drawnPart(black: Uint8Array, white: Uint8Array, { width, height }: Size) {
  const words = (bytes: Uint8Array) => new Uint32Array(bytes.buffer, bytes.byteOffset, width * height)
  const [onBlack, onWhite] = [words(black), words(white)]
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) {
      // The fourth byte says nothing.
      if (!(onBlack[at]! & 0xffffff) && (onWhite[at]! & 0xffffff) === 0xffffff) continue
      if (x < left) left = x
      if (x >= right) right = x + 1
      if (y < top) top = y
      bottom = y + 1
    }
  if (right === 0) return { x: 0, y: 0, width: 0, height: 0 }
  const [x, y] = [left & ~1, top & ~1]
  const upTo = (edge: number, end: number) => Math.min(end, (edge + 3) & ~1)
  return { x, y, width: upTo(right, width) - x, height: upTo(bottom, height) - y }
}

export function stillLayerOf(black: Uint8Array, white: Uint8Array, film: Size): StillLayer {
  const part = drawnPart(black, white, film)
  const { width, height } = part
  const sizes = [width * height, (width * height) / 4, (width * height) / 4]
  const planes = sizes.map((size) => ({ added: new Uint16Array(size), through: new Uint8Array(size) }))
  const [light, ...colours] = planes
  for (let y = 0; y < height; y += 2)
    for (let x = 0; x < width; x += 2) {
      let [blueish, reddish, through] = [0, 0, 0]
      for (const [dx, dy] of FOUR) {
        const at = ((part.y + y + dy) * film.width + part.x + x + dx) * PIXEL_BYTES
        const own = Math.min(255, Math.max(0, white[at + GREEN]! - black[at + GREEN]!))
        const [code, blue, red] = yuvOf(black[at + RED]!, black[at + GREEN]!, black[at + BLUE]!)
        const to = (y + dy) * width + x + dx
        light!.through[to] = own
        light!.added[to] = Math.round(255 * (16 + code) - 16 * own)
        blueish += blue / 4
        reddish += red / 4
        through += own / 4
      }
      const to = (y * width) / 4 + x / 2
      const shining = Math.round(through)
      for (const [i, colour] of [blueish, reddish].entries()) {
        colours[i]!.through[to] = shining
        colours[i]!.added[to] = Math.round(255 * (128 + colour) - 128 * shining)
      }
    }
  return { ...part, planes }
}

const FOUR = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
] as const

/** A picture that can be seen through, as FFmpeg reads it. */
export function translucent({ planes }: StillLayer): Uint8Array {
  const own = planes.map(({ added, through }) =>
    Uint8Array.from(added, (sum, i) => Math.min(255, Math.round(sum / Math.max(1, 255 - through[i]!)))),
  )
  return Buffer.concat([...own, planes[0]!.through.map((part) => 255 - part)])
}

export function drawStill(target: Samples, film: Size, layer: StillLayer) {
  for (const [i, { bytes, width }] of planesOf(target, film).entries()) {
    const shift = i === 0 ? 0 : 1
    const { added, through } = layer.planes[i]!
    const [columns, rows] = [layer.width >> shift, layer.height >> shift]
    for (let y = 0, from = 0; y < rows; y++) {
      const start = ((layer.y >> shift) + y) * width + (layer.x >> shift)
      for (let x = 0; x < columns; x++, from++)
        bytes[start + x] = (added[from]! + through[from]! * bytes[start + x]! + 127) / 255
    }
  }
}
