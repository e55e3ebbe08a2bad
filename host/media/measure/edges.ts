/** Grey levels from one pixel to the next in a usual picture of this size. */
export const USUAL_DETAIL = 18

/** Another light leaves edges where they are, and pointing the same way. */
const SAME_PICTURE = 0.5
/** A flash is over after so many frames. */
const LONGEST_FLASH = 12
/** Grey levels; with fewer nothing stands out. */
const LEAST_SPREAD = 3

interface Edges {
  x: Float32Array
  y: Float32Array
  detail: number
  /** Something can be seen. */
  isPicture: boolean
}

/** Where the frames of a clip have their edges. */
export function createEdges(bytes: Uint8Array, width: number, height: number) {
  const pixels = width * height
  const frames = Math.floor(bytes.length / pixels)
  const known = new Map<number, Edges>()

  function edgesOf(frame: number): Edges {
    const found = known.get(frame)
    if (found) return found
    const from = frame * pixels
    const [x, y] = [new Float32Array(pixels), new Float32Array(pixels)]
    let [sum, squares, steps] = [0, 0, 0]
    for (let row = 0; row < height; row++)
      for (let column = 0; column < width; column++) {
        const at = row * width + column
        const level = bytes[from + at]!
        sum += level
        squares += level * level
        if (row === 0 || column === 0 || row === height - 1 || column === width - 1) continue
        x[at] = (bytes[from + at + 1]! - bytes[from + at - 1]!) / 2
        y[at] = (bytes[from + at + width]! - bytes[from + at - width]!) / 2
        steps += Math.abs(x[at]!) + Math.abs(y[at]!)
      }
    const spread = Math.sqrt(Math.max(0, squares / pixels - (sum / pixels) ** 2))
    const edges = { x, y, detail: steps / pixels, isPicture: spread >= LEAST_SPREAD }
    known.set(frame, edges)
    return edges
  }

  /** From -1 to 1: how far the edges of two frames point the same way where both have some. */
  function likeness(one: Edges, other: Edges): number {
    let [alike, weight] = [0, 0]
    for (let at = 0; at < pixels; at++) {
      const size = Math.hypot(one.x[at]!, one.y[at]!) * Math.hypot(other.x[at]!, other.y[at]!)
      if (size === 0) continue
      const root = Math.sqrt(size)
      weight += root
      alike += (one.x[at]! * other.x[at]! + one.y[at]! * other.y[at]!) / root
    }
    return weight > 0 ? alike / weight : 0
  }

  return {
    /** Nothing stands still in the dark. */
    isPicture: (frame: number) => edgesOf(frame).isPicture,
    /** Of the whole clip. */
    detail: (edgesOf(0).detail + edgesOf(frames >> 1).detail + edgesOf(frames - 1).detail) / 3,
    /** Whether what follows a frame shows the same once a flash is over; what comes out of the dark, or goes there, does. */
    isSamePicture(frame: number): boolean {
      const before = edgesOf(frame)
      if (!before.isPicture) return true
      for (let next = frame + 1; next <= frame + LONGEST_FLASH && next < frames; next++)
        if (edgesOf(next).isPicture) return likeness(before, edgesOf(next)) >= SAME_PICTURE
      return true
    },
  }
}
