const GRADIENTS = [1, 1, -1, 1, 1, -1, -1, -1, 1, 0, -1, 0, 0, 1, 0, -1]
const SKEW = (Math.sqrt(3) - 1) / 2
const UNSKEW = (3 - Math.sqrt(3)) / 6
const MOST_PERMUTATIONS = 64

const permutations = new Map<number, Uint8Array>()

/** The order that a seed gives to the noise. Twice the same shuffled bytes, so that sums of two indices need no wrap. */
export function permutationOf(seed: number): Uint8Array {
  const known = permutations.get(seed)
  if (known) return known
  const order = Uint8Array.from({ length: 256 }, (_, i) => i)
  let state = seed
  for (let k = 255; k > 0; k--) {
    state = (Math.imul(1664525, state) + 1013904223) >>> 0
    const j = state % (k + 1)
    const kept = order[k]!
    order[k] = order[j]!
    order[j] = kept
  }
  const table = new Uint8Array(512)
  table.set(order)
  table.set(order, 256)
  if (permutations.size >= MOST_PERMUTATIONS) permutations.clear()
  permutations.set(seed, table)
  return table
}

let current = permutationOf(0)
let currentSeed = 0

/** Chooses the noise that `simplexNoise2D` gives. */
export function seedNoisePermutation(seed: number): void {
  const whole = seed | 0
  if (whole === currentSeed) return
  currentSeed = whole
  current = permutationOf(whole)
}

function corner(gradient: number, dx: number, dy: number): number {
  const falloff = 0.5 - dx * dx - dy * dy
  if (falloff < 0) return 0
  const at = (gradient & 7) * 2
  const square = falloff * falloff
  return square * square * (GRADIENTS[at]! * dx + GRADIENTS[at + 1]! * dy)
}

/** Smooth noise of about -1 to 1, with features about one unit wide. */
export function simplexNoise2D(x: number, y: number): number {
  const table = current
  const s = (x + y) * SKEW
  const i = Math.floor(x + s)
  const j = Math.floor(y + s)
  const t = (i + j) * UNSKEW
  const x0 = x - i + t
  const y0 = y - j + t
  const i1 = x0 > y0 ? 1 : 0
  const j1 = 1 - i1
  const ii = i & 255
  const jj = j & 255
  return (
    70 *
    (corner(table[ii + table[jj]!]!, x0, y0) +
      corner(table[ii + i1 + table[jj + j1]!]!, x0 - i1 + UNSKEW, y0 - j1 + UNSKEW) +
      corner(table[ii + 1 + table[jj + 1]!]!, x0 - 1 + 2 * UNSKEW, y0 - 1 + 2 * UNSKEW))
  )
}

const summed =
  (shape: (noise: number) => number) =>
  (x: number, y: number, octaves = 4, gain = 0.5, lacunarity = 2, seed = 0): number => {
    seedNoisePermutation(seed)
    let sum = 0
    let weight = 0
    for (let k = 0, a = 1, f = 1; k < octaves; k++, a *= gain, f *= lacunarity) {
      sum += shape(simplexNoise2D(x * f, y * f)) * a
      weight += a
    }
    return sum / weight
  }

/** Octaves of noise, each finer and fainter: clouds, -1 to 1. */
export const fractalNoise2D = summed((noise) => noise)

/** The same with creases where the noise changes its sign: smoke, 0 to 1. */
export const turbulenceNoise2D = summed(Math.abs)
