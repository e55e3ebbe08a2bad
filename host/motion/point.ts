import type { PointTrack, TrackedPlace } from '@/common/motion'
import type { MotionJob } from './camera'
import { findPatch, type GrayPicture, type Patch, patchAt } from './match'
import { readGray } from './pictures'
import { openStretch, type Stretch } from './stretch'

interface PointJob extends Stretch {
  /** Source seconds of the picture in which the place was chosen. */
  from: number
  /** Percent of the picture. */
  x: number
  y: number
}

/** Pixels of the small picture. */
const HALF = 14
const REACH = 24
/** As long as the place looks like this much of what was chosen, that is looked for; else what it has become. */
const STILL_ITSELF = 0.75

/** Pictures that are kept to look through backwards; they take half a megabyte each. */
const MOST_EARLIER = 300

/** Follows one place from picture to picture. */
class Follower {
  private readonly chosen: Patch
  private latest: Patch
  private way = { x: 0, y: 0 }

  constructor(
    picture: GrayPicture,
    private place: { x: number; y: number },
  ) {
    this.chosen = patchAt(picture, place.x, place.y, HALF)
    this.latest = this.chosen
  }

  next(picture: GrayPicture): TrackedPlace {
    const guess = { x: this.place.x + this.way.x, y: this.place.y + this.way.y }
    let found = findPatch(picture, this.chosen, guess, REACH)
    if (found.score < STILL_ITSELF) {
      const changed = findPatch(picture, this.latest, guess, REACH)
      if (changed.score > found.score) found = changed
    }
    // Where nothing is alike, the place stays: it may come out again from behind something.
    if (found.score > 0.3) {
      this.way = { x: found.x - this.place.x, y: found.y - this.place.y }
      this.place = { x: found.x, y: found.y }
      this.latest = patchAt(picture, found.x, found.y, HALF)
    } else this.way = { x: 0, y: 0 }
    return { ...this.place, confidence: Math.max(0, found.score) }
  }
}

/** Where a place of a film's picture goes, and where it came from. */
export async function pointTrack(job: PointJob, { signal, progress }: MotionJob): Promise<PointTrack> {
  const { fps, first, small, input, filter, seconds } = await openStretch(job)
  const { width, height } = small
  const chosenAt = Math.max(0, Math.floor((job.from - first) * fps + 0.001))
  const start = { x: (job.x / 100) * width - 0.5, y: (job.y / 100) * height - 0.5 }
  const places: TrackedPlace[] = []
  /** Pictures before the chosen one are looked through backwards, when it is there. */
  const earlier: Uint8Array[] = []
  let follower: Follower | null = null
  let seen = 0
  const take = (data: Uint8Array) => {
    const picture = { data, width, height }
    seen++
    if (follower) places.push(follower.next(picture))
    else if (seen <= chosenAt) {
      earlier.push(data)
      if (earlier.length > MOST_EARLIER) earlier.shift()
    } else {
      follower = new Follower(picture, start)
      const back = new Follower(picture, start)
      const before = earlier.toReversed().map((older) => back.next({ data: older, width, height }))
      const oldest = { ...(before.at(-1) ?? start), confidence: 0 }
      places.push(...Array.from({ length: chosenAt - earlier.length }, () => oldest))
      places.push(...before.toReversed(), { ...start, confidence: 1 })
      earlier.length = 0
    }
    progress(Math.min(100, Math.round((seen / (seconds * fps)) * 100)))
  }

  await readGray([...input, '-vf', filter], small, take, signal)
  if (!places.length) throw new Error('An dieser Stelle hat der Film kein Bild.')
  return {
    fps,
    start: first,
    places: places.map(({ x, y, confidence }) => ({
      x: ((x + 0.5) / width) * 100,
      y: ((y + 0.5) / height) * 100,
      confidence,
    })),
  }
}
