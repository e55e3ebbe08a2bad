/*
 * Checks that fromHand finds the corners of a hand-drawn shape and leaves round shapes without
 * any. The strokes are made up: drawn walks around the given places in small steps, adds a tremble
 * and converts to percent, as the pen delivers it. A point counts as a corner when its four handle
 * values are exactly zero.
 */
import { expect, test } from 'vitest'
import type { Point } from '@/common/project'
import { fromHand } from './fromHand'

const FRAME = { width: 1920, height: 1080 }

/** What a trembling hand draws through these places of the frame, in pixels, and back to the first one. */
function drawn(places: readonly Point[]): Point[] {
  // Steps are at most 8 pixels long. Each side leaves its end to the next one, so no place comes
  // twice, and the last side leads back to the first place.
  const line = places.flatMap((from, at) => {
    const to = places[(at + 1) % places.length]!
    const steps = Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / 8)
    return Array.from({ length: steps }, (_, step) => ({
      x: from.x + ((to.x - from.x) * step) / steps,
      y: from.y + ((to.y - from.y) * step) / steps,
    }))
  })
  // The tremble of up to 2 pixels each way comes from sine and cosine, so each run draws the same
  // line.
  return line.map(({ x, y }, at) => ({
    x: ((x + 2 * Math.sin(at * 7)) / FRAME.width) * 100,
    y: ((y + 2 * Math.cos(at * 5)) / FRAME.height) * 100,
  }))
}

const ellipse = (width: number, height: number) =>
  Array.from({ length: 60 }, (_, at) => ({
    x: 960 + (width / 2) * Math.cos((at * Math.PI) / 30),
    y: 540 + (height / 2) * Math.sin((at * Math.PI) / 30),
  }))
/**
 * Goes down the left side first, then the right; the names below rely on this order.
 */
const corners = [400, 1400].flatMap((x) => [200, 800].map((y) => ({ x, y })))
const [topLeft, bottomLeft, topRight, bottomRight] = corners as [Point, Point, Point, Point]

test.each([
  ['a rectangle', [topLeft, topRight, bottomRight, bottomLeft], 4],
  ['one begun in the middle of a side', [{ x: 900, y: 200 }, topRight, bottomRight, bottomLeft, topLeft], 4],
  ['a triangle', [topLeft, topRight, bottomLeft], 3],
  ['a circle', ellipse(500, 500), 0],
  ['a small circle', ellipse(90, 90), 0],
  ['a wide ellipse', ellipse(900, 450), 0],
])('%s that a hand has drawn keeps its corners and is round elsewhere', (_, line, count) => {
  const sharp = fromHand(drawn(line), FRAME).filter(({ inX, inY, outX, outY }) =>
    [inX, inY, outX, outY].every((arm) => arm === 0),
  )
  // A trembling corner may have two points.
  const places = new Set(sharp.map(({ x, y }) => `${Math.round(x / 10)} ${Math.round(y / 10)}`))
  // Tenths of the frame are coarse enough to merge the two points: 20.8 and 21.2 percent both
  // become 2.
  expect(places.size).toBe(count)
})
