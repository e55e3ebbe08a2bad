// Finds faces in a picture, with the network that the analysis uses too.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import ort from 'onnxruntime-web'

const SIDE = 192
/**
 * A board of 192 pixels with cells of 4 has 48 cells a side, so the network's answer is read as 48
 * × 48 = 2304 scores, row after row.
 */
const CELL = 4
const CELLS = SIDE / CELL
const LEAST = 0.6
const MODEL = join(import.meta.dirname, '../networks/faces.onnx')

ort.env.wasm.numThreads = 1
const session = await ort.InferenceSession.create(await readFile(MODEL), { executionProviders: ['wasm'] })

/**
 * Turns a raw score into a value between 0 and 1: 0 becomes 0.5, and about 0.41 is needed to reach
 * LEAST.
 */
const chance = (value) => 1 / (1 + Math.exp(-value))

/** The picture in the upper left of a square, each colour for itself, from -1 to 1. */
function boardOf({ data, width, height }, scale) {
  // What the picture doesn't cover stays -1, the value a black pixel gets below.
  const board = new Float32Array(3 * SIDE * SIDE).fill(-1)
  const [columns, rows] = [Math.round(width * scale), Math.round(height * scale)]
  for (let row = 0; row < rows; row++) {
    // Rounding outwards gives each row at least one line of the picture, even where a small
    // picture is enlarged and the mean would otherwise divide by zero.
    const [top, bottom] = [Math.floor((row * height) / rows), Math.ceil(((row + 1) * height) / rows)]
    for (let column = 0; column < columns; column++) {
      const [left, right] = [
        Math.floor((column * width) / columns),
        Math.ceil(((column + 1) * width) / columns),
      ]
      const sums = [0, 0, 0]
      for (let y = top; y < bottom; y++)
        for (let at = 3 * (y * width + left); at < 3 * (y * width + right); at += 3)
          for (let colour = 0; colour < 3; colour++) sums[colour] += data[at + colour]
      const count = (bottom - top) * (right - left)
      // The colours lie in three planes one after another, not side by side as in the picture. A
      // mean of 0 becomes -1, and 255 becomes 1.
      for (let colour = 0; colour < 3; colour++)
        board[(colour * SIDE + row) * SIDE + column] = sums[colour] / count / 127.5 - 1
    }
  }
  return board
}

const isSame = (one, other) =>
  Math.abs(one.x - other.x) < other.width / 2 && Math.abs(one.y - other.y) < other.height / 2

/** Middles and sizes of the faces, in pixels of the picture, the surest first. */
export async function findFaces(picture) {
  // One factor for both directions keeps the proportions: 1920 × 1080 gives 0.1, so 192 × 108
  // pixels of the board are filled.
  const scale = Math.min(SIDE / picture.width, SIDE / picture.height)
  const input = new ort.Tensor('float32', boardOf(picture, scale), [1, 3, SIDE, SIDE])
  const { out0, out1 } = await session.run({ input })
  const [scores, places] = [out0.data, out1.data]
  const count = CELLS * CELLS
  const found = []
  for (let cell = 0; cell < count; cell++) {
    const score = chance(scores[cell])
    if (score < LEAST) continue
    const [column, row] = [cell % CELLS, Math.floor(cell / CELLS)]
    // Places are offsets from the middle of the cell, in pixels of the board. Cell 50 is column 2,
    // row 1, with its middle at 10, 6; at a scale of 0.1 that is 100, 60 in the picture.
    found.push({
      score,
      x: (places[cell] + (column + 0.5) * CELL) / scale,
      y: (places[count + cell] + (row + 0.5) * CELL) / scale,
      width: places[2 * count + cell] / scale,
      height: places[3 * count + cell] / scale,
    })
  }
  found.sort((one, other) => other.score - one.score)
  // Needs the order from above: a face goes when its middle lies near that of a surer one, even if
  // that one is dropped itself.
  return found.filter((face, index) => !found.slice(0, index).some((surer) => isSame(face, surer)))
}
