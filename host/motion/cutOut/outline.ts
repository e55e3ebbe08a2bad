import type { Point } from '@/common/project'

/** Which pixels of a picture belong to a thing. */
export interface Shape {
  inside: Uint8Array
  width: number
  height: number
}

/** The connected pieces of a shape, as lists of pixels. */
export function piecesOf({ inside, width, height }: Shape): number[][] {
  const open = inside.slice()
  const pieces: number[][] = []
  for (let first = 0; first < open.length; first++) {
    if (!open[first]) continue
    open[first] = 0
    const piece = [first]
    for (let i = 0; i < piece.length; i++) {
      const pixel = piece[i]!
      const x = pixel % width
      const visit = (next: number) => {
        if (!open[next]) return
        open[next] = 0
        piece.push(next)
      }
      if (x > 0) visit(pixel - 1)
      if (x < width - 1) visit(pixel + 1)
      if (pixel >= width) visit(pixel - width)
      if (pixel < width * (height - 1)) visit(pixel + width)
    }
    pieces.push(piece)
  }
  return pieces
}

/** Right, down, left, up. */
const WAYS = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
] as const

/** The border around one connected piece, along the pixels' own sides; clockwise, holes left out. */
export function borderOf({ inside, width, height }: Shape, first: number): Point[] {
  const isIn = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < width && y < height && inside[y * width + x] === 1
  const start = { x: first % width, y: Math.floor(first / width) }
  const border: Point[] = []
  let { x, y } = start
  let way = 0
  do {
    border.push({ x, y })
    x += WAYS[way]![0]
    y += WAYS[way]![1]
    // The pixels ahead, left and right of the way; the thing lies on the right.
    const [dx, dy] = WAYS[way]!
    const aheadLeft = isIn(x + (dx + dy - 1) / 2, y + (dy - dx - 1) / 2)
    const aheadRight = isIn(x + (dx - dy - 1) / 2, y + (dy + dx - 1) / 2)
    if (!aheadRight) way = (way + 1) % 4
    else if (aheadLeft) way = (way + 3) % 4
  } while (x !== start.x || y !== start.y || way !== 0)
  return border
}

/** Pixels on each side that a step of the border is evened out with. */
const EVENED = 3

function evened(border: readonly Point[]): Point[] {
  const { length } = border
  const reach = Math.min(EVENED, Math.floor((length - 1) / 4))
  return border.map((_, i) => {
    let [x, y] = [0, 0]
    for (let k = -reach; k <= reach; k++) {
      const point = border[(i + k + length) % length]!
      x += point.x
      y += point.y
    }
    return { x: x / (2 * reach + 1), y: y / (2 * reach + 1) }
  })
}

/** So many points all around a border, the first of them where it is nearest to a place. */
export function pointsAround(border: readonly Point[], count: number, near: Point): Point[] {
  const way = evened(border)
  let first = 0
  way.forEach((point, i) => {
    const away = (one: Point) => Math.hypot(one.x - near.x, one.y - near.y)
    if (away(point) < away(way[first]!)) first = i
  })
  const all = [...way.slice(first), ...way.slice(0, first), way[first]!]
  const lengths = [0]
  for (let i = 1; i < all.length; i++)
    lengths.push(lengths[i - 1]! + Math.hypot(all[i]!.x - all[i - 1]!.x, all[i]!.y - all[i - 1]!.y))
  const total = lengths.at(-1)!
  let at = 0
  return Array.from({ length: count }, (_, k) => {
    const wanted = (total * k) / count
    while (lengths[at + 1]! < wanted) at++
    const part = (wanted - lengths[at]!) / (lengths[at + 1]! - lengths[at]! || 1)
    const [a, b] = [all[at]!, all[at + 1]!]
    return { x: a.x + part * (b.x - a.x), y: a.y + part * (b.y - a.y) }
  })
}
