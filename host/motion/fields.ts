import { upperMedian } from '@/common/basics'
import type { PictureMove } from '@/common/motion'

/** One patch of the picture: where it lies, and how it went from there to the picture before. */
interface Field {
  x: number
  y: number
  dx: number
  dy: number
}

const STILL: PictureMove = { x: 0, y: 0, turn: 0, zoom: 1 }
const FIELD = /LM (-?\d+) (-?\d+) (-?\d+) (-?\d+)/g

/** The patches of every picture from the text that the analysis writes. */
export const fieldsOf = (text: string): Field[][] =>
  text
    .split('\nFrame ')
    .slice(1)
    .map((frame) =>
      [...frame.matchAll(FIELD)].map(([, dx, dy, x, y]) => ({
        x: Number(x),
        y: Number(y),
        dx: Number(dx),
        dy: Number(dy),
      })),
    )

/** Patches that say the same, within this many pixels, are the camera's; the others belong to things that move. */
const AGREEMENT = 1.6
const ROUNDS = 3

/** How the whole picture has moved, turned and grown, from those of its patches that agree. */
export function pictureMove(
  fields: readonly Field[],
  width: number,
  height: number,
  scale: number,
): PictureMove {
  if (fields.length < 3) return STILL
  const centred = fields.map(({ x, y, dx, dy }) => ({
    x: x - width / 2,
    y: y - height / 2,
    dx: -dx,
    dy: -dy,
  }))
  // At first only a shift, later with the turn and growth found so far.
  let move = {
    x: upperMedian(centred.map(({ dx }) => dx)),
    y: upperMedian(centred.map(({ dy }) => dy)),
    turn: 0,
    grow: 0,
  }
  for (let round = 0; round < ROUNDS; round++) {
    const reach = round ? AGREEMENT : 3 * AGREEMENT
    const own = centred.filter(({ x, y, dx, dy }) => {
      const missX = dx - (move.x + move.grow * x - move.turn * y)
      const missY = dy - (move.y + move.turn * x + move.grow * y)
      return Math.hypot(missX, missY) <= reach
    })
    if (own.length < 3) break
    const sum = { x: 0, y: 0, dx: 0, dy: 0 }
    for (const field of own) for (const key of ['x', 'y', 'dx', 'dy'] as const) sum[key] += field[key]
    const [mx, my, mdx, mdy] = [sum.x, sum.y, sum.dx, sum.dy].map((total) => total / own.length) as [
      number,
      number,
      number,
      number,
    ]
    let [spread, grow, turn] = [0, 0, 0]
    for (const { x, y, dx, dy } of own) {
      spread += (x - mx) ** 2 + (y - my) ** 2
      grow += (x - mx) * (dx - mdx) + (y - my) * (dy - mdy)
      turn += (x - mx) * (dy - mdy) - (y - my) * (dx - mdx)
    }
    // Patches that lie close together can't tell a turn.
    const isWide = spread / own.length > (width / 10) ** 2
    move = { x: 0, y: 0, turn: isWide ? turn / spread : 0, grow: isWide ? grow / spread : 0 }
    move.x = mdx - move.grow * mx + move.turn * my
    move.y = mdy - move.turn * mx - move.grow * my
  }
  return {
    x: move.x * scale,
    y: move.y * scale,
    turn: (Math.atan(move.turn) * 180) / Math.PI,
    zoom: 1 + move.grow,
  }
}
