import type { ScopeFrame } from '../scopes/measure'

const CELL = 10

/** Skin of all people lies in one small part of the colours, whatever its light. */
function isSkin(r: number, g: number, b: number): boolean {
  const cb = 128 - 0.168736 * r - 0.331264 * g + 0.5 * b
  const cr = 128 + 0.5 * r - 0.418688 * g - 0.081312 * b
  return cb >= 77 && cb <= 127 && cr >= 135 && cr <= 173
}

interface Cell {
  skin: number
  light: number
  squares: number
}

/** Light and colour of each square of the picture. */
function cellsOf({ width, height, data }: ScopeFrame) {
  const columns = Math.ceil(width / CELL)
  const cells = Array.from(
    { length: columns * Math.ceil(height / CELL) },
    (): Cell => ({
      skin: 0,
      light: 0,
      squares: 0,
    }),
  )
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const [r, g, b] = [data[i]!, data[i + 1]!, data[i + 2]!]
      if (!isSkin(r, g, b)) continue
      const cell = cells[Math.floor(y / CELL) * columns + Math.floor(x / CELL)]!
      const light = (0.299 * r + 0.587 * g + 0.114 * b) / 255
      cell.skin++
      cell.light += light
      cell.squares += light * light
    }
  return { cells, columns }
}

/** Squares of skin that hang together. */
function patchesOf(cells: readonly Cell[], columns: number): number[][] {
  const left = new Set(cells.flatMap(({ skin }, i) => (skin >= 0.5 * CELL * CELL ? i : [])))
  const patches: number[][] = []
  for (const first of left) {
    const patch = [first]
    left.delete(first)
    for (const at of patch) {
      const x = at % columns
      const beside = [x > 0 ? at - 1 : -1, x < columns - 1 ? at + 1 : -1, at - columns, at + columns]
      for (const next of beside) if (left.delete(next)) patch.push(next)
    }
    patches.push(patch)
  }
  return patches
}

/** As high as wide or higher, mostly filled, and not as even as a wall. */
function isFaceLike(patch: readonly number[], cells: readonly Cell[], columns: number): boolean {
  const [xs, ys] = [patch.map((at) => at % columns), patch.map((at) => Math.floor(at / columns))]
  const width = Math.max(...xs) - Math.min(...xs) + 1
  const height = Math.max(...ys) - Math.min(...ys) + 1
  const skin = patch.reduce((sum, at) => sum + cells[at]!.skin, 0)
  const light = patch.reduce((sum, at) => sum + cells[at]!.light, 0) / skin
  const squares = patch.reduce((sum, at) => sum + cells[at]!.squares, 0) / skin
  const unevenness = Math.sqrt(Math.max(0, squares - light * light)) / light
  const ratio = width / height
  return (
    patch.length >= 4 &&
    ratio > 0.35 &&
    ratio < 1.4 &&
    patch.length > 0.5 * width * height &&
    unevenness > 0.03
  )
}

/** The light of the largest face, 0 to 1; null where there seems to be none. */
export function faceLightOf(frame: ScopeFrame): number | null {
  const { cells, columns } = cellsOf(frame)
  const face = patchesOf(cells, columns)
    .filter((patch) => isFaceLike(patch, cells, columns))
    .sort((a, b) => b.length - a.length)[0]
  if (!face) return null
  const skin = face.reduce((sum, at) => sum + cells[at]!.skin, 0)
  return face.reduce((sum, at) => sum + cells[at]!.light, 0) / skin
}
