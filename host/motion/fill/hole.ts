import { attempt, clamp } from '@/common/basics'
import { type Homography, homographyBetween, projected, SAME_PLACE } from '@/common/geometry'
import type { Point } from '@/common/project'
import type { FollowedStretch } from '@/host/bridge'
import type { MotionJob } from '../camera'
import { type GrayPicture, type Patch, patchAt, valueAt } from '../match'
import { PlaneFollower } from '../plane'
import { PointFollower } from '../point'
import { throughFilm, toPixels } from '../through'
import { awayFrom, type Box, boxAround } from './area'

/** How the scene and the hole have moved in one picture since the hole was drawn, in pixels of the film. */
export interface SeenHole {
  scene: Homography
  hole: Point[]
}

/** What a hole may go with, and how alike it stayed there. */
interface Looked {
  scene: Homography
  own: Point
  alike: { scene: number; frame: number; own: number }
  /** How unlike the surroundings of the hole are if they moved with the scene, and if they stood still. */
  unlike: { scene: number; still: number }
}

const MARGIN = 6
/** Pixels from the middle of a thing to beyond its nearer edges: many are plain inside. */
const halfOf = ({ left, right, top, bottom }: Box) =>
  Math.round(clamp(Math.min(right - left, bottom - top) / 2 + MARGIN, 10, 40))

const likeness = (one: Patch, other: Patch) =>
  one.values.reduce((sum, value, i) => sum + value * other.values[i]!, 0)

function placesAround(hole: readonly Point[], { width, height }: { width: number; height: number }): Point[] {
  const { left, right, top, bottom } = boxAround(hole)
  const room = Math.max(right - left, bottom - top) / 2 + MARGIN
  const step = Math.max(1, (2 * room + Math.max(right - left, bottom - top)) / 40)
  const places: Point[] = []
  for (let y = Math.max(0, top - room); y < Math.min(height, bottom + room); y += step)
    for (let x = Math.max(0, left - room); x < Math.min(width, right + room); x += step)
      if (awayFrom(hole, x, y) > MARGIN / 2) places.push({ x, y })
  return places
}

class HoleFollower {
  private readonly scene: PlaneFollower | null
  private readonly own: PointFollower
  private readonly patch: Patch
  private readonly half: number
  private readonly around: { place: Point; value: number }[]

  constructor(
    picture: GrayPicture,
    hole: readonly Point[],
    private readonly middle: Point,
  ) {
    const { width, height } = picture
    const corners = [
      { x: 0, y: 0 },
      { x: width - 1, y: 0 },
      { x: width - 1, y: height - 1 },
      { x: 0, y: height - 1 },
    ]
    // A scene without anything to recognise can't be seen moving either.
    this.scene = attempt(
      () => new PlaneFollower(picture, corners, ({ x, y }) => awayFrom(hole, x, y) > MARGIN),
      null,
    )
    this.own = new PointFollower(picture, middle)
    this.half = halfOf(boxAround(hole))
    this.patch = patchAt(picture, middle.x, middle.y, this.half)
    this.around = placesAround(hole, picture).map((place) => ({
      place,
      value: valueAt(picture, place.x, place.y),
    }))
  }

  /** Places that went out of the picture say nothing. */
  private unlike(picture: GrayPicture, move: Homography): number {
    let [sum, count] = [0, 0]
    for (const { place, value } of this.around) {
      const { x, y } = projected(move, place)
      if (!(x >= 0 && y >= 0 && x < picture.width && y < picture.height)) continue
      sum += Math.abs(valueAt(picture, x, y) - value)
      count++
    }
    return count ? sum / count : 0
  }

  next(picture: GrayPicture): Looked {
    this.scene?.next(picture)
    const scene = this.scene?.moved ?? SAME_PLACE
    const own = this.own.next(picture)
    const alikeAt = ({ x, y }: Point) =>
      x > 0 && y > 0 && x < picture.width && y < picture.height
        ? likeness(this.patch, patchAt(picture, x, y, this.half))
        : 0
    return {
      scene,
      own,
      alike: {
        scene: alikeAt(projected(scene, this.middle)),
        frame: alikeAt(this.middle),
        own: alikeAt(own),
      },
      unlike: { scene: this.unlike(picture, scene), still: this.unlike(picture, SAME_PLACE) },
    }
  }
}

/** Something has to fit clearly better before a hole is taken to move by itself. */
const BY_ITSELF = 0.1

/** Follows a hole that was drawn over a thing: with the scene, with the frame, or with the thing itself. */
export async function followHole(
  { hole, ...job }: FollowedStretch & { hole: readonly Point[] },
  film: { width: number; height: number },
  steps: MotionJob,
): Promise<{ fps: number; start: number; seen: SeenHole[]; chosenAt: number }> {
  const middleOf = (size: { width: number; height: number }) => {
    const { left, right, top, bottom } = boxAround(hole)
    return toPixels({ x: (left + right) / 2, y: (top + bottom) / 2 }, size)
  }
  const still = (size: { width: number; height: number }): Looked => ({
    scene: SAME_PLACE,
    own: middleOf(size),
    alike: { scene: 1, frame: 1, own: 1 },
    unlike: { scene: 0, still: 0 },
  })
  const { fps, start, small, places } = await throughFilm<Looked>(
    {
      ...job,
      follow: (picture) =>
        new HoleFollower(
          picture,
          hole.map((point) => toPixels(point, picture)),
          middleOf(picture),
        ),
      chosen: still,
      lost: (place) => place,
    },
    steps,
  )
  const sum = (kind: keyof Looked['alike']) =>
    places.reduce((total, { alike }) => total + alike[kind], 0) / places.length
  const [scene, frame, own] = [sum('scene'), sum('frame'), sum('own')]
  const goesWith = own > Math.max(scene, frame) + BY_ITSELF ? 'own' : frame > scene + 0.02 ? 'frame' : 'scene'

  // What moves most in a film need not be what the hole lies on.
  const missed = (kind: keyof Looked['unlike']) =>
    places.reduce((total, { unlike }) => total + unlike[kind], 0)
  const isStill = missed('still') <= missed('scene')

  const scale = film.width / small.width
  const outline = hole.map((point) => toPixels(point, film))
  const middle = middleOf(small)
  const inFilm = (move: Homography): Homography => {
    const corners = [0, 1, 2, 3].map((i) => ({ x: i % 2 ? small.width : 0, y: i > 1 ? small.height : 0 }))
    const larger = ({ x, y }: Point) => ({ x: (x + 0.5) * scale - 0.5, y: (y + 0.5) * scale - 0.5 })
    return (
      homographyBetween(
        corners.map(larger),
        corners.map((corner) => larger(projected(move, corner))),
      ) ?? SAME_PLACE
    )
  }
  return {
    fps,
    start,
    chosenAt: Math.max(0, Math.floor((job.from - start) * fps + 0.001)),
    seen: places.map((place) => {
      const move = isStill ? SAME_PLACE : inFilm(place.scene)
      const way = { x: (place.own.x - middle.x) * scale, y: (place.own.y - middle.y) * scale }
      const moved = outline.map((point) =>
        goesWith === 'scene'
          ? projected(move, point)
          : goesWith === 'own'
            ? { x: point.x + way.x, y: point.y + way.y }
            : point,
      )
      return { scene: move, hole: moved }
    }),
  }
}
