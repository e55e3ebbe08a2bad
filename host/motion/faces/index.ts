import { upperMedian } from '@/common/basics'
import { type FocusPlace, smoothed, withoutStraights } from '@/common/motion'
import type { MotionJob } from '../camera'
import { acrossCuts, inShots } from '../cuts'
import type { Stretch } from '../stretch'
import { LOOK_SECONDS, type Look, lookForFaces, type SeenFace } from './look'
import { peopleIn } from './people'
import { leadOf } from './speaker'

/** Percent of the picture: a head that moves less is no reason to move the view. */
const STILL = 5
/** Looks that the way is smoothed over. */
const REACH = 0.6 / LOOK_SECONDS
/** Percent of the picture that a place may be missed by for a shorter way. */
const TOLERANCE = 0.2

function calm(way: readonly number[]): number[] {
  const middle = upperMedian(way)
  return way.every((value) => Math.abs(value - middle) < STILL) ? way.map(() => middle) : smoothed(way, REACH)
}

/** Who matters in one shot, as a way for the view; empty without a face. */
export function wayThrough(looks: readonly Look[]): FocusPlace[] {
  const lead = leadOf(looks, peopleIn(looks))
  const faceAt = (at: number): SeenFace | undefined => {
    const person = lead[at]
    return person?.[at] ?? person?.findLast((face, i) => face && i < at) ?? person?.find((face) => face)
  }
  const seen = looks.flatMap(({ time }, at) => {
    const face = faceAt(at)
    // Below the nose, so that a head has room above and shoulders below.
    return face ? [{ time, x: 100 * face.x, y: 100 * (face.y + face.height / 4) }] : []
  })
  if (!seen.length) return []
  const [xs, ys] = [calm(seen.map(({ x }) => x)), calm(seen.map(({ y }) => y))]
  const kept = new Set(
    [xs, ys].flatMap((way) =>
      withoutStraights(
        way.map((value, i) => ({ time: seen[i]!.time, value })),
        TOLERANCE,
      ).map(({ time }) => time),
    ),
  )
  return seen.map(({ time }, i) => ({ time, x: xs[i]!, y: ys[i]! })).filter(({ time }) => kept.has(time))
}

/** Where the face is that matters, over a film's time. */
export async function faceFocus(stretch: Stretch, job: MotionJob): Promise<FocusPlace[]> {
  const { looks, cuts, fps } = await lookForFaces(stretch, job)
  if (!looks.length) throw new Error('An dieser Stelle hat der Film kein Bild.')
  if (!looks.some(({ faces }) => faces.length)) throw new Error('Hier ist kein Gesicht zu sehen.')
  return acrossCuts(inShots(looks, cuts).map(wayThrough), cuts, fps)
}
