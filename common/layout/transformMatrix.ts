/*
 * Turns the text of a style sheet's transform into a single matrix by multiplying its functions in
 * the order they are written. Matrices are 16 numbers, column by column. Null means that the text
 * holds a function or unit that can't be put into numbers here, while text without any function
 * gives the identity.
 */
import type { Size } from '@/common/geometry'
import { IDENTITY, type Mat4, multiplyMat4, scalingMat4, translationMat4 } from '@/common/space'

/** A turn of the plane between two axes. */
function turned(degrees: number, from: number, to: number): Mat4 {
  const angle = (degrees * Math.PI) / 180
  // A copy, as the identity is shared.
  const matrix = [...IDENTITY]
  // The diagonal cell of axis n is n * 5. For axes 0 and 1, cells 0 and 5 get the cosine, cell 1
  // the sine and cell 4 its negative.
  matrix[from * 5] = matrix[to * 5] = Math.cos(angle)
  matrix[from * 4 + to] = Math.sin(angle)
  matrix[to * 4 + from] = -Math.sin(angle)
  return matrix
}

const changed = (at: number, value: number): Mat4 => IDENTITY.with(at, value)
const slope = (degrees: number) => Math.tan((degrees * Math.PI) / 180)

const FUNCTIONS: Readonly<Record<string, (values: number[]) => Mat4>> = {
  translate: ([x = 0, y = 0]) => translationMat4(x, y, 0),
  translateX: ([x = 0]) => translationMat4(x, 0, 0),
  translateY: ([y = 0]) => translationMat4(0, y, 0),
  translate3d: ([x = 0, y = 0, z = 0]) => translationMat4(x, y, z),
  scale: ([x = 1, y = x]) => scalingMat4(x, y, 1),
  rotate: ([turn = 0]) => turned(turn, 0, 1),
  rotateX: ([turn = 0]) => turned(turn, 1, 2),
  // The axes are given as 2, 0 and not 0, 2, which would turn the other way.
  rotateY: ([turn = 0]) => turned(turn, 2, 0),
  skew: ([x = 0, y = 0]) => multiplyMat4(changed(4, slope(x)), changed(1, slope(y))),
  perspective: ([distance = 0]) => (distance > 0 ? changed(11, -1 / distance) : IDENTITY),
  matrix3d: (values) => (values.length === 16 ? values : IDENTITY),
}

/** Other units are left to the page. */
const KNOWN_LENGTH = /^\s*[-+]?[\d.]+(e[-+]?\d+)?(px|deg|%)?\s*$/i

/** A transform of a style sheet as numbers; shares are those of the frame. Null where it says something else. */
export function matrixOfText(text: string, { width, height }: Size): Mat4 | null {
  let matrix: Mat4 = IDENTITY
  for (const [, name, list] of text.matchAll(/([\w]+)\(([^)]*)\)/g)) {
    // Only own keys count, or a name like toString would find an inherited function.
    if (!Object.hasOwn(FUNCTIONS, name!)) return null
    const values = list!.split(',').map((value, axis) => {
      // An unknown unit becomes NaN here, which makes the whole text null below.
      const number = KNOWN_LENGTH.test(value) ? Number.parseFloat(value) : Number.NaN
      if (!value.trim().endsWith('%')) return number
      // In a frame of 1920 by 1080, translate(50%, 50%) gives 960 and 540.
      return (number / 100) * (name === 'translateY' || axis === 1 ? height : width)
    })
    if (!values.every(Number.isFinite)) return null
    matrix = multiplyMat4(matrix, FUNCTIONS[name!]!(values))
  }
  return matrix
}
