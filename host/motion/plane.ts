import { type Homography, homographyBetween, projected, SAME_PLACE, times } from '@/common/geometry'
import type { PlaneTrack } from '@/common/motion'
import type { Point } from '@/common/project'
import type { Jobs } from '@/host/bridge'
import type { MotionJob } from './camera'
import { findPatch, type GrayPicture, patchAt, valueAt } from './match'
import { throughFilm, toPercent, toPixels } from './through'

interface SeenPlane {
  corners: Point[]
  confidence: number
}

/** Pixels of the small picture. */
const HALF = 7
/** How far a picture may be from where the movement so far leads; then how near the rest is. */
const REACHES = [14, 3]
const MARKS_A_SIDE = 9
const MOST_MARKS = 40
const LEAST_MARKS = 8
/** A mark that looks like less than this was covered or is gone. */
const LIKE = 0.6
/** Pixels; marks that are farther from where the surface lies belong to something else. */
const BESIDE = 1.5
const ROUNDS = 6

/** How much there is to recognise around a place, in both directions. */
function detailAt(picture: GrayPicture, { x, y }: Point): number {
  let [xx, xy, yy] = [0, 0, 0]
  for (let j = -HALF; j <= HALF; j += 2)
    for (let i = -HALF; i <= HALF; i += 2) {
      const dx = valueAt(picture, x + i + 1, y + j) - valueAt(picture, x + i - 1, y + j)
      const dy = valueAt(picture, x + i, y + j + 1) - valueAt(picture, x + i, y + j - 1)
      xx += dx * dx
      xy += dx * dy
      yy += dy * dy
    }
  return (xx + yy - Math.hypot(xx - yy, 2 * xy)) / 2
}

/** Places all over the surface, the best to recognise in each of its parts. */
function marksOn(picture: GrayPicture, surface: Homography): Point[] {
  const cells = Array.from({ length: MARKS_A_SIDE ** 2 }, (_, k) => {
    const [column, row] = [k % MARKS_A_SIDE, Math.floor(k / MARKS_A_SIDE)]
    const near = Array.from({ length: 9 }, (_, n) =>
      projected(surface, {
        x: (column + 0.2 + 0.3 * (n % 3)) / MARKS_A_SIDE,
        y: (row + 0.2 + 0.3 * Math.floor(n / 3)) / MARKS_A_SIDE,
      }),
    )
    return near
      .filter(
        ({ x, y }) =>
          x > HALF + 1 && y > HALF + 1 && x < picture.width - HALF - 2 && y < picture.height - HALF - 2,
      )
      .map((place) => ({ place, detail: detailAt(picture, place) }))
      .reduce<{ place: Point; detail: number } | null>(
        (best, one) => (best && best.detail >= one.detail ? best : one),
        null,
      )
  })
  const found = cells.filter((cell) => cell !== null).toSorted((a, b) => b.detail - a.detail)
  return found
    .filter(({ detail }) => detail > 0.01 * found[0]!.detail)
    .slice(0, MOST_MARKS)
    .map(({ place }) => place)
}

const SQUARE = [
  { x: 0, y: 0 },
  { x: 1, y: 0 },
  { x: 1, y: 1 },
  { x: 0, y: 1 },
]

/**
 * From one picture to the next a surface hardly tilts: that takes several pictures to agree, or the corners would
 * tremble where one side has little to recognise.
 */
const STIFFNESS = { stretch: 60, tilt: 250 }

/** Marks that lie beside the surface count less and less. */
function surfaceThrough(marks: readonly Point[], seen: readonly Point[]): [Homography, number] | null {
  let weights = marks.map(() => 1)
  let move: Homography | null = null
  for (let round = 0; round < ROUNDS; round++) {
    move = homographyBetween(marks, seen, { weights, stiffness: STIFFNESS })
    if (!move) return null
    const missed = marks.map((mark, k) => {
      const { x, y } = projected(move!, mark)
      return Math.hypot(x - seen[k]!.x, y - seen[k]!.y)
    })
    weights = missed.map((miss) => 1 / (1 + (miss / BESIDE) ** 2) ** 2)
  }
  return [move!, weights.filter((weight) => weight > 0.25).length]
}

/** Of its marks; with fewer in sight a surface needs new ones. */
const STILL_SEEN = 0.5

/** Follows a flat surface. Pictures are compared with the one where it was chosen, so that it doesn't drift. */
export class PlaneFollower {
  private marks: Point[]
  private chosen: GrayPicture
  /** How the surface had moved in the picture that others are compared with. */
  private base = SAME_PLACE
  private move = SAME_PLACE
  private last = SAME_PLACE

  constructor(
    chosen: GrayPicture,
    private readonly corners: readonly Point[],
    /** Leaves out places that belong to something else. */
    private readonly belongs: (place: Point) => boolean = () => true,
  ) {
    this.chosen = chosen
    this.marks = this.marksIn(chosen)
    if (this.marks.length < LEAST_MARKS)
      throw new Error(
        'Auf dieser Fläche ist zu wenig zu erkennen. Nimm eine größere oder eine mit mehr Muster.',
      )
  }

  /** How the surface has moved since it was chosen. */
  get moved(): Homography {
    return times(this.move, this.base)
  }

  private marksIn(picture: GrayPicture): Point[] {
    const surface = homographyBetween(
      SQUARE,
      this.corners.map((corner) => projected(this.moved, corner)),
    )
    return surface ? marksOn(picture, surface).filter((place) => this.belongs(place)) : []
  }

  /** Where too much of it has left the picture, others are compared with this one. */
  private renew(picture: GrayPicture) {
    const isIn = ({ x, y }: Point) =>
      x > HALF && y > HALF && x < picture.width - HALF && y < picture.height - HALF
    const seen = this.marks.filter((mark) => isIn(projected(this.move, mark))).length
    if (seen > STILL_SEEN * this.marks.length) return
    const marks = this.marksIn(picture)
    if (marks.length < LEAST_MARKS) return
    this.base = this.moved
    this.move = SAME_PLACE
    this.last = SAME_PLACE
    this.marks = marks
    this.chosen = picture
  }

  /** The surroundings of a mark as they look now, turned and grown with the surface. */
  private patchOf(mark: Point, move: Homography) {
    const at = projected(move, mark)
    const [right, down] = [
      projected(move, { x: mark.x + 1, y: mark.y }),
      projected(move, { x: mark.x, y: mark.y + 1 }),
    ]
    const [a, b, c, d] = [right.x - at.x, down.x - at.x, right.y - at.y, down.y - at.y]
    const area = a * d - b * c || 1
    return patchAt(this.chosen, mark.x, mark.y, HALF, [d / area, -b / area, -c / area, a / area])
  }

  private look(picture: GrayPicture, expected: Homography, guess: Homography, reach: number) {
    const found = this.marks.flatMap((mark) => {
      const at = projected(guess, mark)
      const seen = findPatch(picture, this.patchOf(mark, guess), at, reach)
      return seen.score > LIKE ? [{ mark, seen }] : []
    })
    if (found.length < LEAST_MARKS) return null
    const surface = surfaceThrough(
      found.map(({ mark }) => projected(expected, mark)),
      found.map(({ seen }) => seen),
    )
    return surface && ([times(surface[0], expected), surface[1]] as const)
  }

  next(picture: GrayPicture): SeenPlane {
    // It goes on as it went.
    const middle = this.marks[0]!
    const [was, is] = [projected(this.last, middle), projected(this.move, middle)]
    const [a, b, c, d, e, f, g, h, i] = this.move as number[]
    const [x, y] = [is.x - was.x, is.y - was.y]
    const expected: Homography = [
      a! + x * g!,
      b! + x * h!,
      c! + x * i!,
      d! + y * g!,
      e! + y * h!,
      f! + y * i!,
      g!,
      h!,
      i!,
    ]
    let guess = expected
    let known = 0
    for (const reach of REACHES) {
      const found = this.look(picture, expected, guess, reach)
      if (!found || found[1] < LEAST_MARKS) {
        known = 0
        break
      }
      ;[guess, known] = found
    }
    this.last = this.move
    // Behind something else it stays where it was, until it comes out again.
    if (known) this.move = guess
    const confidence = known / this.marks.length
    if (known) this.renew(picture)
    return { corners: this.corners.map((corner) => projected(this.moved, corner)), confidence }
  }
}

/** Where a flat surface of a film goes, and where it came from. */
export async function planeTrack(
  { corners, ...job }: Jobs['motion:plane']['input'],
  steps: MotionJob,
): Promise<PlaneTrack> {
  const cornersIn = (picture: GrayPicture) => corners.map((corner) => toPixels(corner, picture))
  const { fps, start, small, places } = await throughFilm<SeenPlane>(
    {
      ...job,
      follow: (picture) => new PlaneFollower(picture, cornersIn(picture)),
      chosen: (picture) => ({ corners: cornersIn(picture), confidence: 1 }),
      lost: (place) => ({ ...place, confidence: 0 }),
    },
    steps,
  )
  return {
    fps,
    start,
    places: places.map((place) => ({
      ...place,
      corners: place.corners.map((corner) =>
        toPercent(corner, small),
      ) as PlaneTrack['places'][number]['corners'],
    })),
  }
}
