/*
 * Checks the cutting out of things at two levels: through a whole film made with ffmpeg, where the
 * true outline of each picture is known from a formula, and on a single drawn picture. Both
 * compare the shape that was found with the one that was drawn, as a share of pixels.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { Point } from '@/common/project'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { awayFrom } from '../fill/area'
import { cutOut } from './index'
import { findThing } from './thing'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-cut-out-test-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const FILM = { width: 640, height: 360 }

/** A patterned ball that crosses a patterned wall, grows a little and leaves on the right. */
const placeAt = (n: number) => ({ x: 200 + 6 * n, y: 180 + 40 * Math.sin(n / 8), r: 60 + 0.3 * n })

/** How much two shapes have in common, as a share of both together. */
function sameness(outline: readonly Point[], n: number): number {
  const ball = placeAt(n)
  // Outlines come in percent of the picture, while the ball is reckoned in pixels.
  const pixels = outline.map(({ x, y }) => ({ x: (x / 100) * FILM.width, y: (y / 100) * FILM.height }))
  let [both, either] = [0, 0]
  // Looks at one pixel in each square of 4 by 4, which is enough for a share and much quicker.
  for (let y = 2; y < FILM.height; y += 4)
    for (let x = 2; x < FILM.width; x += 4) {
      const isBall = Math.hypot(x - ball.x, y - ball.y) < ball.r
      const isFound = awayFrom(pixels, x, y) === 0
      if (isBall && isFound) both++
      if (isBall || isFound) either++
    }
  // Dividing by the pixels of either shape punishes an outline that is too large as well as one
  // that is too small.
  return both / either
}

test('a thing that is painted over once is cut out of every picture', async () => {
  const path = join(folder, 'ball.mp4')
  // The same path as in `placeAt`, written for ffmpeg with N as the number of the picture. Both
  // have to change together, or the comparison means nothing.
  const inBall = 'lt(hypot(X-(200+6*N),Y-(180+40*sin(N/8))),60+0.3*N)'
  const grain = 'sin(X/7)*sin(Y/9)'
  const colour = (ball: string, wall: string) => `if(${inBall},${ball},${wall})`
  ffmpeg(
    ...['-f', 'lavfi', '-i', `color=s=${FILM.width}x${FILM.height}:r=30:d=1.2`],
    '-vf',
    [
      `format=rgb24,geq=r='${colour(`190+30*${grain}`, `90+40*${grain}`)}'`,
      `g='${colour(`110+30*${grain}`, `110+40*${grain}`)}'`,
      `b='${colour(`70+20*${grain}`, `130+40*${grain}`)}',noise=alls=8:allf=t`,
    ].join(':'),
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '16', '-pix_fmt', 'yuv420p', path],
  )
  // Picture 18 is the one at 0.6 seconds with 30 a second, which matches `from` below. The ball is
  // then at about (308, 211) with a radius of 65.4, so the stroke of 25 pixels to either side
  // stays within it.
  const { x, y } = placeAt(18)
  const stroke = [-25, 0, 25].map((way) => ({
    x: (100 * (x + way)) / FILM.width,
    y: (100 * (y + way / 3)) / FILM.height,
  }))
  const job = { signal: new AbortController().signal, progress() {} }
  const painted = { inside: [stroke], outside: [], reach: 1.5 }
  const track = await cutOut({ path, start: 0, end: 1.2, from: 0.6, ...painted }, job)
  // 1.2 seconds at 30 pictures a second.
  expect(track.places).toHaveLength(36)
  const found = track.places.map(({ outline }, n) => sameness(outline, n))
  // The worst picture decides; the message lists the shares of all pictures.
  expect(Math.min(...found), found.map((share) => share.toFixed(2)).join(' ')).toBeGreaterThan(0.9)
}, 120_000)

test('one stroke over what doesn’t belong to a thing takes that away, also where it has the same colours', () => {
  const size = { width: 240, height: 120 }
  const isBadge = (x: number, y: number) => Math.hypot(x - 80, y - 60) < 36
  // An ellipse 50 wide and about 31 high from its middle, without the part that the badge covers.
  const isCoffee = (x: number, y: number) => !isBadge(x, y) && Math.hypot(x - 130, (y - 60) * 1.6) < 50
  const placeOf = (pixel: number) => [pixel % size.width, Math.floor(pixel / size.width)] as const
  const data = Uint8Array.from({ length: 3 * size.width * size.height }, (_, i) => {
    const [x, y] = placeOf(Math.floor(i / 3))
    // The lower half of the badge differs from the coffee by only 5 in each channel, so colour
    // alone cannot part them.
    const badge = y < 60 ? [110, 190, 70] : [225, 130, 50]
    const colour = isBadge(x, y) ? badge : isCoffee(x, y) ? [220, 135, 55] : [70, 40, 35]
    // The pattern adds at most 12 either way, which keeps the values between 23 and 237, so none
    // wraps around in the bytes.
    return colour[i % 3]! + 12 * Math.sin(x / 5) * Math.sin(y / 7)
  })
  const along = (...places: [number, number][]) => places.map(([x, y]) => ({ x, y }))
  // The stroke passes through both halves of the badge, so both of its colours count as inside.
  const inside = [along([62, 45], [95, 45], [95, 75], [62, 75])]
  const partOf = (isMeant: typeof isBadge, outside: Point[][]) => {
    const shape = findThing({ ...size, data }, { inside, outside, reach: 3 })!
    const meant = [...shape.inside.keys()].filter((pixel) => isMeant(...placeOf(pixel)))
    // The share of the meant pixels that were taken in; pixels found elsewhere don't lower it.
    return meant.filter((pixel) => shape.inside[pixel]).length / meant.length
  }
  const stroke = [along([135, 60], [150, 60])]
  // Without a stroke against it, the coffee is taken for a part of the thing. This shows that the
  // next result is due to the stroke.
  expect(partOf(isCoffee, [])).toBeGreaterThan(0.9)
  expect(partOf(isCoffee, stroke)).toBeLessThan(0.2)
  // The stroke must not cost the badge its lower half, which has nearly the same colours.
  expect(partOf(isBadge, stroke)).toBeGreaterThan(0.95)
})
