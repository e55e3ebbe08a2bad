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

/** Takes every `step`-th pixel of a frame, upright; that is a tenth of the work of scaling it. */
export function shrinkInto(
  target: Uint8Array,
  { buffer, layout, width, height }: Planes,
  step: number,
  turn: QuarterTurns,
) {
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
