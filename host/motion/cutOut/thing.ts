/*
 * Finds a painted thing in one picture and then follows it through others. Both ways end in the
 * same step: pixels get wishes, positive for the thing and negative for what lies around it, and
 * `divide` turns them into a shape with a short border along edges. In the first picture the
 * wishes come from strokes and colours, afterwards from colours and the place that the last shape
 * has moved to. A follower carries its picture, shape, movement and colours from call to call, so
 * it needs the pictures in a row.
 */
import type { PaintedThing } from '@/common/motion'
import type { Point } from '@/common/project'
import type { ColourPicture } from '../fill/ground'
import { type Colours, coloursOf, likelihoodOf, mixed } from './colours'
import { divide, type Part } from './divide'
import { borderOf, piecesOf, pointsAround, type Shape } from './outline'

export interface SeenThing {
  outline: Point[]
  confidence: number
}

const POINTS = 64
/** How much colours speak against the length of the border. */
const SAY = 0.25
const MOST_SAY = 3

const whole = ({ width, height }: ColourPicture): Part => ({ left: 0, top: 0, right: width, bottom: height })

function paintedBy(strokes: readonly Point[][], reach: number, { width, height }: ColourPicture) {
  const painted = new Uint8Array(width * height)
  for (const stroke of strokes)
    stroke.forEach((to, i) => {
      // The first point is its own predecessor, so a stroke of a single point still paints a disc.
      // Longer ways are walked in steps of at most a pixel: 5 of them from (0, 0) to (3, 4).
      const from = stroke[Math.max(0, i - 1)]!
      const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y)))
      for (let step = 0; step <= steps; step++) {
        const [x, y] = [from.x + ((to.x - from.x) * step) / steps, from.y + ((to.y - from.y) * step) / steps]
        for (let row = Math.ceil(y - reach); row <= y + reach; row++)
          for (let column = Math.ceil(x - reach); column <= x + reach; column++)
            if (row >= 0 && column >= 0 && row < height && column < width)
              if (Math.hypot(column - x, row - y) <= reach) painted[row * width + column] = 1
      }
    })
  return painted
}

/** Only what hangs together with a pixel that counts. */
function withoutStrays(shape: Shape, counts: (piece: readonly number[]) => boolean): Shape {
  const inside = new Uint8Array(shape.inside.length)
  for (const piece of piecesOf(shape)) if (counts(piece)) for (const pixel of piece) inside[pixel] = 1
  return { ...shape, inside }
}

const ROUNDS = 4

/** Strokes are in pixels of the picture here. */
export function findThing(picture: ColourPicture, { inside, outside, reach }: PaintedThing): Shape | null {
  const { width, height } = picture
  const isIn = paintedBy(inside, reach, picture)
  const isOut = paintedBy(outside, reach, picture)
  const own = coloursOf(picture, (pixel) => isIn[pixel] === 1 && !isOut[pixel])
  if (!own) return null
  const refused = coloursOf(picture, (pixel) => isOut[pixel] === 1)
  // Positive within the strokes and more negative the farther away, so `toOut` above `toIn` means
  // nearer to what was refused.
  const nearness = (painted: Uint8Array) => depthsIn((x, y) => painted[y * width + x] === 1, whole(picture))
  const [toIn, toOut] = [nearness(isIn), nearness(isOut)]
  let shape: Shape = { inside: isIn, width, height }
  for (let round = 0; round < ROUNDS; round++) {
    const thing = round ? coloursOf(picture, (pixel) => shape.inside[pixel] === 1) : own
    // At first nobody knows how far it reaches, so all the picture stands for what lies around it.
    const rest = coloursOf(picture, (pixel) => !shape.inside[pixel] || isOut[pixel] === 1)
    if (!thing || !rest) break
    const odds = likelihoodOf(thing, rest)
    const unlike = refused && likelihoodOf(thing, refused)
    const wishes = new Float32Array(width * height)
    const shares = new Float32Array(width * height)
    for (let pixel = 0; pixel < wishes.length; pixel++) {
      const seen = odds(picture.data, pixel)
      // What was painted as something else speaks for all that is like it around there.
      const isNear = unlike && toOut[pixel]! > toIn[pixel]!
      const like = isNear ? Math.min(seen, unlike(picture.data, pixel)) : seen
      const said = SAY * Math.max(-MOST_SAY, Math.min(MOST_SAY, like))
      // Strokes must win: the borders on a pixel's four sides pull with at most 1 each, which 9
      // outweighs. Where both kinds of stroke overlap, the outer one counts.
      wishes[pixel] = isOut[pixel] ? -9 : isIn[pixel] ? 9 : said
      shares[pixel] = wishes[pixel]! > 0 ? 1 : 0
    }
    divide(picture, whole(picture), wishes, shares, 120)
    const found = { inside: Uint8Array.from(shares, (share) => (share > 0.5 ? 1 : 0)), width, height }
    // Pieces of like colour elsewhere drop out here, or the next round would learn its colours
    // from them too.
    shape = withoutStrays(found, (piece) => piece.some((pixel) => isIn[pixel] === 1))
  }
  return shape
}

function boxOf({ inside, width }: Shape): Part {
  const box = { left: Number.POSITIVE_INFINITY, top: Number.POSITIVE_INFINITY, right: 0, bottom: 0 }
  for (let pixel = 0; pixel < inside.length; pixel++) {
    if (!inside[pixel]) continue
    const [x, y] = [pixel % width, Math.floor(pixel / width)]
    box.left = Math.min(box.left, x)
    box.top = Math.min(box.top, y)
    box.right = Math.max(box.right, x + 1)
    box.bottom = Math.max(box.bottom, y + 1)
  }
  return box
}

/** How far a thing may have gone, and how far around it is looked. */
const FARTHEST = 24
const MARGIN = 24
/** Pixels by which the border may move besides; farther away colours have less and less to say. */
const LOOSE = 6

/** Pixels from the border of a shape inside of a part; negative outside of the shape. */
function depthsIn(isIn: (x: number, y: number) => boolean, { left, top, right, bottom }: Part) {
  const [wide, high] = [right - left, bottom - top]
  // The first list measures from pixels inside to the nearest one outside, the second the other
  // way round. Joined, they are never 0: right at the border they are 1 and -1.
  const sides = [1, 0].map((side) => {
    const away = new Float32Array(wide * high)
    for (let y = 0, i = 0; y < high; y++)
      for (let x = 0; x < wide; x++, i++) away[i] = Number(isIn(left + x, top + y)) === side ? 1e6 : 0
    const nearer = (i: number, j: number, step: number) => {
      if (away[j]! + step < away[i]!) away[i] = away[j]! + step
    }
    const SLANTED = Math.SQRT2
    // This sweep brings distances from the left and from above, the next one from the right and
    // from below; either alone would miss half of the border. Two across and one down counts 1 +
    // 1.41 = 2.41, a little more than the true 2.24.
    for (let y = 0, i = 0; y < high; y++)
      for (let x = 0; x < wide; x++, i++) {
        if (x) nearer(i, i - 1, 1)
        if (!y) continue
        nearer(i, i - wide, 1)
        if (x) nearer(i, i - wide - 1, SLANTED)
        if (x < wide - 1) nearer(i, i - wide + 1, SLANTED)
      }
    for (let y = high - 1, i = wide * high - 1; y >= 0; y--)
      for (let x = wide - 1; x >= 0; x--, i--) {
        if (x < wide - 1) nearer(i, i + 1, 1)
        if (y === high - 1) continue
        nearer(i, i + wide, 1)
        if (x < wide - 1) nearer(i, i + wide + 1, SLANTED)
        if (x) nearer(i, i + wide - 1, SLANTED)
      }
    return away
  })
  return sides[0]!.map((depth, i) => (depth ? depth : -sides[1]![i]!))
}

/** Follows a thing from picture to picture by its colours, its place and the edges around it. */
export class ThingFollower {
  private way = { x: 0, y: 0 }
  /**
   * Stays as it was in the first picture and has a say in each search, so that `own` can't drift
   * off to other colours unchecked.
   */
  private readonly chosen: Colours
  private own: Colours
  private around: Colours
  private outline: Point[]

  constructor(
    private picture: ColourPicture,
    private shape: Shape,
  ) {
    const { inside } = shape
    this.chosen = coloursOf(picture, (pixel) => inside[pixel] === 1)!
    this.own = this.chosen
    this.around = coloursOf(picture, (pixel) => !inside[pixel]) ?? this.chosen
    this.outline = this.outlineOf({ x: 0, y: 0 })
  }

  get seen(): SeenThing {
    return { outline: this.outline, confidence: 1 }
  }

  private outlineOf(near: Point): Point[] {
    // The lowest index is the leftmost pixel in the piece's top row. `borderOf` sets out to the
    // right from there and needs nothing of the piece above it. Smaller pieces stay in the shape
    // but get no outline.
    const [largest] = piecesOf(this.shape).toSorted((a, b) => b.length - a.length)
    return pointsAround(borderOf(this.shape, Math.min(...largest!)), POINTS, near)
  }

  /** Where the thing has gone as a whole. */
  private moveTo(next: ColourPicture): Point {
    const { inside, width, height } = this.shape
    // One pixel in nine is compared. If a thin thing has none of them, every place differs
    // infinitely and the last movement stands.
    const marks: number[] = []
    for (let y = 1; y < height; y += 3)
      for (let x = 1; x < width; x += 3) if (inside[y * width + x]) marks.push(y * width + x)
    const differAt = (dx: number, dy: number) => {
      let [sum, count] = [0, 0]
      for (const pixel of marks) {
        const [x, y] = [(pixel % width) + dx, Math.floor(pixel / width) + dy]
        if (x < 0 || y < 0 || x >= width || y >= height) continue
        const [a, b] = [3 * pixel, 3 * (y * width + x)]
        for (let c = 0; c < 3; c++) sum += Math.abs(this.picture.data[a + c]! - next.data[b + c]!)
        count++
      }
      // With most marks outside of the picture, a few that match by chance could win.
      return count > marks.length / 4 ? sum / count : Number.POSITIVE_INFINITY
    }
    let best = { ...this.way, differ: differAt(this.way.x, this.way.y) }
    // From coarse to fine, each pass around the best of the one before: 17 to the right is first
    // met as 18 and settled by the last pass. On each axis a movement differs from the last by at
    // most 24 + 4 + 1 = 29 pixels.
    for (const [reach, step] of [
      [FARTHEST, 6],
      [4, 2],
      [1, 1],
    ] as const) {
      const { x, y } = best
      for (let dy = -reach; dy <= reach; dy += step)
        for (let dx = -reach; dx <= reach; dx += step) {
          const differ = differAt(x + dx, y + dy)
          // Of places that look alike the nearest is meant.
          if (differ < 0.98 * best.differ) best = { x: x + dx, y: y + dy, differ }
        }
    }
    return { x: best.x, y: best.y }
  }

  next(picture: ColourPicture): SeenThing {
    const { width, height, inside } = this.shape
    const way = this.moveTo(picture)
    const box = boxOf(this.shape)
    const part: Part = {
      left: Math.max(0, box.left + way.x - MARGIN),
      top: Math.max(0, box.top + way.y - MARGIN),
      right: Math.min(width, box.right + way.x + MARGIN),
      bottom: Math.min(height, box.bottom + way.y + MARGIN),
    }
    const lost = { outline: this.outline, confidence: 0 }
    // Not before `moveTo`, which compares with the old picture, and not after the returns below,
    // so that the next call has its direct predecessor. The data is read again then and must stay
    // unchanged until that call.
    this.picture = picture
    if (part.right - part.left < 4 || part.bottom - part.top < 4) return lost
    // At the picture's edge it may come in from outside.
    const wasIn = (x: number, y: number) => {
      // After a movement of 10 to the right, column 3 would have been at -7 and takes what column
      // 0 had.
      const [column, row] = [x - way.x, y - way.y].map((at, i) =>
        Math.min((i ? height : width) - 1, Math.max(0, at)),
      ) as [number, number]
      return inside[row * width + column] === 1
    }
    const depths = depthsIn(wasIn, part)
    const odds = likelihoodOf(mixed(this.own, this.chosen, 0.5), this.around)
    const wide = part.right - part.left
    // Place against colour: 3 pixels from the moved border the place says 0.25, at 6 pixels 1, and
    // at 12 pixels 4, more than the 3 that a colour can say at most.
    const wishes = depths.map((depth, i) => {
      const pixel = (part.top + Math.floor(i / wide)) * width + part.left + (i % wide)
      const seen = Math.max(-MOST_SAY, Math.min(MOST_SAY, odds(picture.data, pixel)))
      return SAY * (seen + Math.sign(depth) * Math.min(6, (depth / LOOSE) ** 2))
    })
    const shares = depths.map((depth) => (depth > 0 ? 1 : 0))
    divide(picture, part, wishes, shares, 60)

    const found: Shape = { inside: new Uint8Array(width * height), width, height }
    shares.forEach((share, i) => {
      if (share > 0.5) found.inside[(part.top + Math.floor(i / wide)) * width + part.left + (i % wide)] = 1
    })
    const largest = Math.max(0, ...piecesOf(found).map((piece) => piece.length))
    const before = inside.reduce((sum, one) => sum + one, 0)
    // An empty result has 0 as its largest piece and ends here too. Shape, movement and colours
    // stay as they were when the thing was last seen.
    if (largest < 0.3 * before || largest > 3 * before) return lost
    // A thing that something in front splits in two keeps both parts if they are large enough:
    // beside a piece of 500 pixels, those from 100 on.
    this.shape = withoutStrays(found, (piece) => piece.length >= 0.2 * largest)
    this.way = way
    const now = this.shape.inside
    this.own = mixed(
      this.own,
      coloursOf(picture, (pixel) => now[pixel] === 1),
      0.1,
    )
    this.around = mixed(
      this.around,
      coloursOf(picture, (pixel) => !now[pixel]),
      0.2,
    )
    // The old first point, moved along, is where the new outline begins. So point 10 stays at
    // about the same spot of the thing, and outlines can be compared point by point.
    const [start] = this.outline
    this.outline = this.outlineOf({ x: start!.x + way.x, y: start!.y + way.y })
    return this.seen
  }
}
