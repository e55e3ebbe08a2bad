/** A frame's planes as the decoder gives them. */
interface Planes {
  buffer: Uint8Array
  layout: readonly PlaneLayout[]
  width: number
  height: number
}

export type QuarterTurns = 0 | 90 | 180 | 270

/** Even, since colours are stored at half the size. */
const shrunk = (length: number, step: number) => Math.floor(length / step / 2) * 2

export const smallSize = (
  { width, height }: Pick<Planes, 'width' | 'height'>,
  step: number,
  turn: QuarterTurns,
) => {
  const size = { width: shrunk(width, step), height: shrunk(height, step) }
  return turn % 180 ? { width: size.height, height: size.width } : size
}

/** Each pixel becomes the mean of four, four bytes at a time. False where rows don't begin at whole words. */
function halveInto(target: Uint8Array, { buffer, layout, width, height }: Planes): boolean {
  const isEven = layout.every(({ offset, stride }) => offset % 4 === 0 && stride % 4 === 0)
  if (!isEven || width % 8 || (buffer.byteOffset | buffer.byteLength | target.byteOffset) % 4) return false
  const from = new Uint32Array(buffer.buffer, buffer.byteOffset, buffer.byteLength / 4)
  const halves = new Uint16Array(target.buffer, target.byteOffset, target.byteLength >> 1)
  let to = 0
  for (const [i, { offset, stride }] of layout.entries()) {
    const words = width / (i ? 8 : 4)
    const rows = shrunk(height, 2) / (i ? 2 : 1)
    const down = stride / 4
    for (let y = 0; y < rows; y++) {
      let at = offset / 4 + y * 2 * down
      for (let x = 0; x < words; x++, at++) {
        const [upper, lower] = [from[at]!, from[at + down]!]
        const mean = (upper & lower) + (((upper ^ lower) >>> 1) & 0x7f7f7f7f)
        const pairs = ((mean & 0xff00ff) + ((mean >>> 8) & 0xff00ff)) >>> 1
        halves[to++] = (pairs & 0xff) | ((pairs >>> 8) & 0xff00)
      }
    }
  }
  return true
}

/** Makes a frame smaller by a whole number, upright; by more than two it only takes every `step`-th pixel. */
export function shrinkInto(
  target: Uint8Array,
  { buffer, layout, width, height }: Planes,
  step: number,
  turn: QuarterTurns,
) {
  if (step === 2 && turn === 0 && halveInto(target, { buffer, layout, width, height })) return
  let to = 0
  for (const [i, { offset, stride }] of layout.entries()) {
    const columns = shrunk(width, step) / (i ? 2 : 1)
    const rows = shrunk(height, step) / (i ? 2 : 1)
    const [right, down] = [step, step * stride]
    const [lastColumn, lastRow] = [(columns - 1) * right, (rows - 1) * down]
    const [from, along, across] = {
      0: [0, right, down],
      90: [lastRow, -down, right],
      180: [lastColumn + lastRow, -right, -down],
      270: [lastColumn, down, -right],
    }[turn] as [number, number, number]
    const [wide, high] = turn % 180 ? [rows, columns] : [columns, rows]
    for (let y = 0; y < high; y++) {
      let at = offset + from + y * across
      if (along === 1) {
        target.set(buffer.subarray(at, at + wide), to)
        to += wide
      } else for (let x = 0; x < wide; x++, at += along) target[to++] = buffer[at]!
    }
  }
}
