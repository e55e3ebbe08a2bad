/*
 * Runs the search for faces on films that FFmpeg builds from one sample portrait, plain walls and
 * a dark box that blinks over the mouth. Times and places are set in the filters, so the way of
 * the view and the light of the face can be checked against known numbers. The talking film is
 * made once, before the tests, and the folder with all that was made goes away after them.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { FocusPlace } from '@/common/motion'
import { enginesFolder } from '@/host/analysis'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { faceFocus } from '.'
import { faceLight } from './light'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-faces-test-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const face = join(enginesFolder(), 'samples/face.jpg')
const film = join(folder, 'talk.mp4')
/**
 * A signal that nobody aborts, and progress that nobody hears.
 */
const job = { signal: new AbortController().signal, progress() {} }

/** A portrait whose mouth opens and closes during a stretch. */
const speaker = (name: string, from: number, to: number) =>
  `movie=${face},loop=-1:1,setpts=N/25/TB,drawbox=130:146:28:10:#501010:fill:enable='between(t,${from},${to})*lt(mod(t,0.34),0.17)'[${name}]`
const wall = (name: string, seconds: number) => `color=#606870:s=1280x720:r=25:d=${seconds}[${name}]`

// Two people side by side, of whom first the left one speaks; then another shot with one of them.
beforeAll(async () => {
  const filter = [
    speaker('left', 0, 3),
    speaker('right', 3, 6),
    speaker('other', 9, 9),
    wall('room', 6),
    wall('street', 2),
    '[room][left]overlay=170:200:shortest=1[one]',
    '[one][right]overlay=830:200:shortest=1[two]',
    '[street]negate,drawbox=0:0:1280:180:#203040:fill[night]',
    '[night][other]overlay=500:300:shortest=1[last]',
    '[two][last]concat',
  ]
  ffmpeg('-filter_complex', filter.join(';'), '-pix_fmt', 'yuv420p', film)
}, 300_000)

/** As the preview reads the way. */
function at(path: readonly FocusPlace[], time: number) {
  // At a jump two places share one time. Looking for the first place that is later picks the
  // second of them as `from`, so the moment of the jump belongs to the new shot and nothing is
  // divided by zero.
  const next = path.findIndex((place) => place.time > time)
  if (next <= 0) return path.at(next ? -1 : 0)!.x
  const [from, to] = [path[next - 1]!, path[next]!]
  return from.x + ((to.x - from.x) * (time - from.time)) / (to.time - from.time)
}

test('the view stays with who speaks, glides to who answers, and jumps with the cut', async () => {
  const path = await faceFocus({ path: film, start: 0.2, end: 8 }, job)
  // The mouth's middle is at 130 + 28 / 2 = 144 in the portrait, so the left face is at (170 +
  // 144) / 1280, or 24.5 percent. A precision of -0.5 allows for 10 ** 0.5 / 2, about 1.6 percent.
  const [left, right, other] = [24.5, 76, 50.5]
  expect(at(path, 1.3)).toBeCloseTo(left, -0.5)
  expect(at(path, 5.2)).toBeCloseTo(right, -0.5)
  // The last picture before the cut and the first one behind it.
  expect(at(path, 5.96)).toBeCloseTo(right, -0.5)
  expect(at(path, 6)).toBeCloseTo(other, -0.5)
  // Ends at 5.6 s, ahead of the cut at 6 s. A view that jumped from left to right would make one
  // step of about 51.
  const steps = Array.from({ length: 56 }, (_, i) => Math.abs(at(path, (i + 1) / 10) - at(path, i / 10)))
  expect(Math.max(...steps)).toBeLessThan(8)
}, 300_000)

test('a still picture has its place too; without a face there is none', async () => {
  const [place] = await faceFocus({ path: face, start: 0, end: 0 }, job)
  expect(place).toMatchObject({ time: 0, x: expect.closeTo(48, -0.5) })
  const wall = join(folder, 'wall.png')
  ffmpeg('-f', 'lavfi', '-i', 'color=#606870:s=320x180', '-frames:v', '1', wall)
  await expect(faceFocus({ path: wall, start: 0, end: 0 }, job)).rejects.toThrow('kein Gesicht')
}, 300_000)

test('the light of a face is known in the dark too, and a wall in the colour of skin has none', async () => {
  const dusk = join(folder, 'dusk.mp4')
  const filter = [
    speaker('face', 9, 9),
    'color=#e0ac8c:s=1280x720:r=25:d=8[skin]',
    "[skin][face]overlay=500:200:shortest=1:enable='lt(t,4)',format=gbrp,lutrgb=r=val/4:g=val/4:b=val/4:enable='gte(t,2)'[out]",
  ]
  ffmpeg('-filter_complex', filter.join(';'), '-map', '[out]', '-pix_fmt', 'yuv420p', dusk)
  const lights = await faceLight({ path: dusk, start: 0, end: 8 }, job)
  const lightAt = (time: number) => lights.findLast(([at]) => at <= time)![1]
  // A precision of -0.3 lets ratios from about 3 to 5 pass.
  expect(lightAt(1)! / lightAt(3)!).toBeCloseTo(4, -0.3)
  // The face is gone from 4 s on. Light is only carried over a gap when a face follows, so there
  // is none here at once.
  expect([lightAt(5), lightAt(7)]).toEqual([null, null])
}, 300_000)
