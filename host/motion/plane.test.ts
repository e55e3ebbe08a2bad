/*
 * Checks the plane tracker against a film whose geometry is known: a patterned wall moves and
 * turns over a test picture, and seenAt calculates the same movement that the FFmpeg filters carry
 * out. A second film without any pattern checks the refusal.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { Point } from '@/common/project'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { planeTrack } from './plane'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-plane-test-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const job = { signal: new AbortController().signal, progress() {} }

const WALL = { width: 800, height: 500 }
/**
 * Side of the square in which the wall turns; the wall's diagonal of about 943 pixels fits, so no
 * corner is cut off.
 */
const BOX = 1000
const SECONDS = 4

/** Where a point of the wall, from its middle, is seen after a share of the film: moved by 200 pixels, turned by 10°. */
function seenAt({ x, y }: Point, share: number): Point {
  const turn = (share * 10 * Math.PI) / 180
  return {
    x: 500 + 200 * share + BOX / 2 + x * Math.cos(turn) - y * Math.sin(turn),
    y: 40 + BOX / 2 + x * Math.sin(turn) + y * Math.cos(turn),
  }
}

test('a wall that moves and turns is followed to less than two pixels, both ways', async () => {
  const film = join(folder, 'wall.mp4')
  const wall = `mandelbrot=size=${WALL.width}x${WALL.height}:maxiter=200:start_scale=0.6:end_scale=0.6:rate=30`
  const turn = `rotate=a='t/${SECONDS}*10*PI/180':ow=${BOX}:oh=${BOX}:c=none`
  // Must move and turn the wall just as seenAt does, or the tracker is measured against a wrong
  // path.
  const filter = `[1]format=rgba,${turn}[wall];[0][wall]overlay=x='500+200*t/${SECONDS}':y=40:format=gbrp`
  ffmpeg(
    ...['-f', 'lavfi', '-i', `testsrc2=size=1920x1080:rate=30:duration=${SECONDS}`],
    ...['-f', 'lavfi', '-i', wall, '-filter_complex', filter, '-t', `${SECONDS}`],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '16', '-pix_fmt', 'yuv420p', film],
  )

  const corners = [
    { x: -220, y: -130 },
    { x: 240, y: -150 },
    { x: 230, y: 120 },
    { x: -250, y: 140 },
  ]
  const inPercent = ({ x, y }: Point) => ({ x: x / 19.2, y: y / 10.8 })
  // A second into the film, so 30 pictures are followed backwards and the rest forwards.
  const chosenAt = 1
  const track = await planeTrack(
    {
      path: film,
      start: 0,
      end: SECONDS,
      from: chosenAt,
      corners: corners.map((corner) => inPercent(seenAt(corner, chosenAt / SECONDS))),
    },
    job,
  )
  expect(track.places).toHaveLength(30 * SECONDS)
  const missed = track.places.map((place, frame) =>
    Math.max(
      ...place.corners.map(({ x, y }, k) => {
        // Picture 60 lies at 2 seconds, a share of 0.5: moved by 100 pixels and turned by 5°.
        const wanted = seenAt(corners[k]!, frame / 30 / SECONDS)
        return Math.hypot(x * 19.2 - wanted.x, y * 10.8 - wanted.y)
      }),
    ),
  )
  expect(Math.max(...missed)).toBeLessThan(2)
}, 300_000)

test('an even wall is said to be one', async () => {
  const path = join(folder, 'even.mp4')
  ffmpeg('-f', 'lavfi', '-i', 'color=gray:size=320x180:rate=30:duration=1', '-pix_fmt', 'yuv420p', path)
  // Goes around the square, as the tracker matches corners in that order: (20, 20), (80, 20), (80,
  // 80), (20, 80).
  const corners = [20, 80].flatMap((y) => (y === 20 ? [20, 80] : [80, 20]).map((x) => ({ x, y })))
  // Where nothing differs, no place has any detail, so too few marks are found and the follower
  // refuses to start.
  const following = planeTrack({ path, start: 0, end: 1, from: 0, corners }, job)
  await expect(following).rejects.toThrow('zu wenig zu erkennen')
})
