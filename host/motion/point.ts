import type { PointTrack, TrackedPlace } from '@/common/motion'
import type { Jobs } from '@/host/bridge'
import type { MotionJob } from './camera'
import { contrastAt, findPatch, type GrayPicture, type Patch, patchAt } from './match'
import { throughFilm, toPercent, toPixels } from './through'

/** Pixels of the small picture. */
const HALF = 14
const LARGEST_HALF = 104
const BEYOND_EDGE = 8
/** An even surface looks the same everywhere: the piece grows until it holds an edge of the thing. */
const LEAST_CONTRAST = 6
const REACH = 24
/** As long as the place looks like this much of what was chosen, that is looked for; else what it has become. */
const STILL_ITSELF = 0.75
const RELATED = 0.5

function halfFor(picture: GrayPicture, { x, y }: { x: number; y: number }): number {
  let half = HALF
  while (half < LARGEST_HALF && contrastAt(picture, x, y, half) < LEAST_CONTRAST) half += 6
  // A little of what lies around it tells the edge from noise.
  return half === HALF ? half : half + BEYOND_EDGE
}

/** Follows one place from picture to picture. */
export class PointFollower {
  private readonly chosen: Patch
  private latest: Patch
  private way = { x: 0, y: 0 }
  /** What comes out again has to look as it was chosen, or something else would be taken for it. */
  private isLost = false

  constructor(
    picture: GrayPicture,
    private place: { x: number; y: number },
  ) {
    this.chosen = patchAt(picture, place.x, place.y, halfFor(picture, place))
    this.latest = this.chosen
  }

  next(picture: GrayPicture): TrackedPlace {
    const guess = { x: this.place.x + this.way.x, y: this.place.y + this.way.y }
    let found = findPatch(picture, this.chosen, guess, REACH)
    if (found.score < STILL_ITSELF && !this.isLost) {
      const changed = findPatch(picture, this.latest, guess, REACH)
      // What slides over the thing would else become the thing, bit by bit.
      const isSameThing = findPatch(picture, this.chosen, changed, 2).score >= RELATED
      if (changed.score > found.score && isSameThing) found = changed
    }
    // Where nothing is surely alike, the place stays: it may come out again from behind something.
    this.isLost = found.score < STILL_ITSELF
    if (!this.isLost) {
      this.way = { x: found.x - this.place.x, y: found.y - this.place.y }
      this.place = { x: found.x, y: found.y }
      this.latest = patchAt(picture, found.x, found.y, this.chosen.half)
    } else this.way = { x: 0, y: 0 }
    return { ...this.place, confidence: this.isLost ? 0 : found.score }
  }
}

export async function pointTrack(
  { x, y, ...job }: Jobs['motion:point']['input'],
  steps: MotionJob,
): Promise<PointTrack> {
  const { fps, start, small, places } = await throughFilm<TrackedPlace>(
    {
      ...job,
      follow: (picture) => new PointFollower(picture, toPixels({ x, y }, picture)),
      chosen: (small) => ({ ...toPixels({ x, y }, small), confidence: 1 }),
      lost: (place) => ({ ...place, confidence: 0 }),
    },
    steps,
  )
  return { fps, start, places: places.map((place) => ({ ...place, ...toPercent(place, small) })) }
}
