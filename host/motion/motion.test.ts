/*
 * Tests steadying, point tracking and motion focus on films that FFmpeg makes from formulas, so
 * that the true place in each picture can be calculated. Two films are made once and shared by
 * several tests; they lie in a temporary folder that is removed at the end. Results in percent are
 * turned back into pixels before they are compared.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { STEADY_DEFAULTS, steady } from '@/common/motion'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { cameraMotion } from './camera'
import { motionFocus } from './focus'
import { pointTrack } from './point'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-motion-test-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const job = { signal: new AbortController().signal, progress() {} }
const shaky = join(folder, 'shaky.mp4')
const dot = join(folder, 'dot.mp4')
/** A pan of 2 pixels a picture, with jumps of up to 12 pixels either way. */
const panAt = (n: number) => 2 * n + 12 * (((n * 7) % 3) - 1)

beforeAll(async () => {
  const still = join(folder, 'still.png')
  ffmpeg('-f', 'lavfi', '-i', 'mandelbrot=size=1400x800:maxiter=200:start_scale=0.6', '-frames:v', '1', still)
  // Moves the cut-out by panAt plus 100, so panAt has to change along with it. At x it runs from
  // 88 to 290, and 290 + 960 still fits into the 1400 pixels of the still.
  const crop = "crop=960:540:x='100+2*n+12*(mod(n*7,3)-1)':y='100+12*(mod(n*5,3)-1)'"
  const encode = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '12', '-pix_fmt', 'yuv420p']
  ffmpeg('-loop', '1', '-framerate', '30', '-t', '3', '-i', still, '-vf', crop, ...encode, shaky)
  const move = "overlay=x='100+3*n':y='200+100*sin(n/20)'"
  const sources = [
    '-i',
    'color=c=gray:s=960x540:r=30:d=8',
    '-f',
    'lavfi',
    '-i',
    'color=c=white:s=16x16:r=30:d=8',
  ]
  ffmpeg('-f', 'lavfi', ...sources, '-filter_complex', move, ...encode, dot)
}, 300_000)

test('takes the shaking out of a film and leaves its pan', async () => {
  const motion = await cameraMotion({ path: shaky, start: 0, end: 3 }, job)
  expect(motion).toMatchObject({ fps: 30, start: 0, width: 960 })
  // 3 seconds at 30 pictures each.
  expect(motion.moves).toHaveLength(90)
  const { corrections, shakiness, cropRect } = steady(motion, STEADY_DEFAULTS)
  expect(shakiness).toBeGreaterThan(50)
  expect(cropRect.width).toBeLessThan(1)
  // Contents go against the camera.
  const seen = corrections.map(({ translateX }, n) => translateX - panAt(n))
  // Once steadied, contents should drift by -2 pixels a picture. Uncorrected, the steps of the
  // camera are 14, 14 and -22 in turn, far outside the tolerance of 1.5.
  const steps = seen.slice(1).map((x, i) => x - seen[i]!)
  for (const step of steps) expect(Math.abs(step + 2)).toBeLessThan(1.5)
}, 300_000)

test('a missing file is an error and no number', async () => {
  await expect(cameraMotion({ path: join(folder, 'none.mp4'), start: 0, end: 1 }, job)).rejects.toThrow()
})

test('follows a dot forwards and backwards from where it was chosen', async () => {
  // The film's colours have half its size, so the dot lies on even places; its pictures are counted from 1.
  const even = (place: number) => 2 * Math.floor(place / 2)
  // The middle of the 16 pixel square, hence the 8. For n = 60 x is 8 + even(283) = 290.
  const at = (n: number) => ({
    x: 8 + even(103 + 3 * n),
    y: 8 + even(200 + 100 * Math.sin((n + 1) / 20)),
  })
  // Picture 60 is the one at 2 seconds, which is from in the input.
  const chosen = at(60)
  // One percent is 9.6 pixels across and 5.4 down. From 1 to 23 / 3 seconds there are 200
  // pictures, 30 of them before the chosen one.
  const input = { path: dot, start: 1, end: 23 / 3, from: 2, x: chosen.x / 9.6, y: chosen.y / 5.4 }
  const { places, start } = await pointTrack(input, job)
  expect(start).toBe(1)
  expect(places).toHaveLength(200)
  // The first place belongs to second 1, which is picture 30 of the film.
  const misses = places.map(({ x, y }, i) => {
    const real = at(30 + i)
    return Math.hypot(x * 9.6 - real.x, y * 5.4 - real.y)
  })
  expect(Math.max(...misses)).toBeLessThan(1)
}, 300_000)

test('looks where something moves', async () => {
  const path = await motionFocus({ path: dot, start: 1, end: 6 }, job)
  expect(path[0]!.time).toBe(1)
  // The first and last places are left out because their smoothing window is one-sided and pulls
  // them towards the middle of the path. The dot's middle starts near 111 and moves 90 pixels a
  // second.
  for (const { time, x } of path.slice(6, -6))
    expect(Math.abs(x * 9.6 - (111 + 3 * 30 * time))).toBeLessThan(40)
})

test('follows an evenly coloured thing by its edges', async () => {
  const ball = join(folder, 'ball.mp4')
  const ground = ['-i', 'color=c=gray:s=960x540:r=30:d=2']
  const thing = ['-f', 'lavfi', '-i', 'color=c=orange:s=150x150:r=30:d=2']
  const coder = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p']
  ffmpeg('-f', 'lavfi', ...ground, ...thing, '-filter_complex', "overlay=x='200+4*n':y=180", ...coder, ball)
  const track = await pointTrack(
    { path: ball, start: 0, end: 2, from: 0, x: (100 * 275) / 960, y: (100 * 255) / 540 },
    job,
  )
  const last = track.places.at(-1)!
  // A precision of -1 allows a miss of less than 5 pixels. The middle starts at 200 + 75 = 275 and
  // moves by 4 a picture.
  expect((last.x * 960) / 100).toBeCloseTo(275 + 4 * (track.places.length - 1), -1)
  expect((last.y * 540) / 100).toBeCloseTo(255, -1)
})
