/*
 * Shakes path text over time, point by point or as one rigid piece. Both modifiers parse the path,
 * move its points through `mapPoints` and write it again. Their randomness is a sine of seed,
 * channel and time, so the same parameters give the same picture in whatever order frames are
 * drawn.
 */
import { fraction } from '@/common/basics'
import { smoothstep } from '@/common/graphics'
import { parsePathSegments, segmentsToPathData } from '../pathText'
import { centreOf, mapPoints, numberOr, type PathModifier } from './types'

/** New places in a second, with smooth ways between them: pictures that come faster don't shake faster. */
const PLACES = 10

/** A shaking number at a moment, by the rule for those that take turns. */
function between(moment: number, chance: (moment: number) => number): number {
  // Moment 0.25 lies at 2.5: halfway from the number of place 2 to that of place 3.
  const place = Math.floor(moment * PLACES)
  const share = smoothstep(moment * PLACES - place)
  const from = chance(place / PLACES)
  return from + (chance((place + 1) / PLACES) - from) * share
}

/** Shakes every point by itself. */
export const wigglePaths: PathModifier = (path, params) => {
  // A size of 0 counts as missing and shakes by 10; 0.05 or a negative one leaves the path alone.
  const size = numberOr(params, 'size', 10)
  if (size < 0.1) return path
  const seed = numberOr(params, 'seed', 42)
  const moment = (Number(params.time) || 0) * numberOr(params, 'speed', 1)
  const shift = (value: number) =>
    between(moment, (at) => fraction(Math.sin(value * 12.9898 + at * 78.233) * 43758.5453) - 0.5) * 2 * size
  const segments = parsePathSegments(path)
  // The last move, before shaking. It is filled in while the points are mapped, so segments must
  // be visited in order.
  let start = { x: 0, y: 0, index: 0 }
  return segmentsToPathData(
    mapPoints(segments, (point, place, index) => {
      const { type } = segments[index]!
      if (type === 'M') start = { ...point, index }
      // A round outline that ends where it began stays closed.
      const isStart = Math.hypot(point.x - start.x, point.y - start.y) < 0.001
      const isMove = type === 'M' || type === 'Z' || isStart
      if (!isMove && place === 0) return point
      // Points on the start take the number of their move, so both shift alike. Otherwise, with
      // seed 42, place 2 of segment 3 gets 42 + 300 + 26 = 368 for x and 868 for y.
      const value = seed + (isStart ? 100 * start.index : 100 * index + (isMove ? 7 : 13) * place)
      return { x: point.x + shift(value), y: point.y + shift(value + (isMove ? 1000 : 500)) }
    }),
  )
}

/** Shakes the path as a whole. */
export const wiggleTransform: PathModifier = (path, params) => {
  const amount = (name: string) => Number(params[name]) || 0
  const [position, rotation, size] = [
    amount('positionAmount'),
    amount('rotationAmount'),
    amount('scaleAmount'),
  ]
  if (!position && !rotation && !size) return path
  const seed = numberOr(params, 'seed', 42)
  const chance = (value: number) =>
    between(
      amount('time'),
      (at) => 2 * fraction(Math.sin(value * 12.9898 + at * 6.283 + 78.233) * 43758.5453) - 1,
    )
  // Each channel has its own factor and offset, so that they don't swing together.
  const [dx, dy] = [chance(1.13 * seed) * position, chance(2.37 * seed + 500) * position]
  const turn = (chance(3.71 * seed + 1000) * rotation * Math.PI) / 180
  const scale = 1 + (chance(4.97 * seed + 1500) * size) / 100
  const segments = parsePathSegments(path)
  const centre = centreOf(segments)
  return segmentsToPathData(
    mapPoints(segments, ({ x, y }) => {
      // Scaled and turned around the centre first, moved last; otherwise the shift would be scaled
      // and turned too.
      const [px, py] = [(x - centre.x) * scale, (y - centre.y) * scale]
      return {
        x: centre.x + px * Math.cos(turn) - py * Math.sin(turn) + dx,
        y: centre.y + px * Math.sin(turn) + py * Math.cos(turn) + dy,
      }
    }),
  )
}
