const COLUMNS = 160
const ROWS = 90
const PIXEL_BYTES = 4
/** Noise of an encoder stays below this; a moving picture doesn't. */
const NOTICEABLE = 12

/** A few thousand points of a picture, to tell cheaply whether the next one shows something else. */
export function samplePicture(picture: Uint8Array, width: number, height: number): Uint8Array {
  const sample = new Uint8Array(COLUMNS * ROWS)
  for (let row = 0, at = 0; row < ROWS; row++) {
    const start = Math.floor(((row + 0.5) * height) / ROWS) * width
    for (let column = 0; column < COLUMNS; column++, at++) {
      const pixel = (start + Math.floor(((column + 0.5) * width) / COLUMNS)) * PIXEL_BYTES
      // Green weighs most in what people see.
      sample[at] = (picture[pixel]! + 2 * picture[pixel + 1]! + picture[pixel + 2]!) >> 2
    }
  }
  return sample
}

export const differs = (one: Uint8Array, other: Uint8Array) =>
  one.some((value, at) => Math.abs(value - other[at]!) > NOTICEABLE)
