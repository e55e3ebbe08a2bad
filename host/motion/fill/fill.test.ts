/*
 * Makes short films with ffmpeg in a temporary folder, lets fillHole take something out of them,
 * and compares the decoded result with a film that never had the thing. All films of the first
 * test come from one still wall, so the bare film tells what should be seen behind each hole. The
 * second test reuses the logo film made before the tests, this time for its sound and colours.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { mean } from '@/common/basics'
import { readTraits } from '@/host/media'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { fillHole } from './index'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-fill-test-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const job = { signal: new AbortController().signal, progress() {} }
const FILM = { width: 960, height: 540 }
const FRAMES = 60
const ENCODE = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '12', '-pix_fmt', 'yuv420p']

/** A pan over a wall, once as it is and once with a post in it or a logo on the picture. */
beforeAll(async () => {
  // The seed keeps the wall the same in every run. It is 1500 wide because the pan reaches 4 * 59
  // = 236 pixels at the last picture, and 236 + 960 = 1196 still fits.
  const still = join(folder, 'wall.png')
  const wall = 'cellauto=size=1500x540:rule=110:random_seed=7,gblur=3,eq=contrast=0.4:brightness=0.1'
  ffmpeg('-f', 'lavfi', '-i', wall, '-frames:v', '1', still)
  const pan = `crop=${FILM.width}:${FILM.height}:x='4*n':y=0`
  const post = 'drawbox=x=660:y=0:w=36:h=540:color=0x401010:t=fill'
  const logo = 'drawbox=x=700:y=60:w=120:h=60:color=0xffd000:t=fill'
  const film = (filter: string, name: string) =>
    ffmpeg(
      '-loop',
      '1',
      '-framerate',
      '30',
      '-t',
      '2',
      '-i',
      still,
      '-vf',
      filter,
      ...ENCODE,
      join(folder, name),
    )
  await film(pan, 'bare.mp4')
  // The order of the filters decides what a thing goes with: drawn before the crop, the post moves
  // with the wall; drawn after it, the logo stays in its place on the picture.
  await film(`${post},${pan}`, 'post.mp4')
  await film(`${pan},${logo}`, 'logo.mp4')
  const stripes = 'drawbox=w=250:h=ih:color=0xd0d0d0:t=fill,drawbox=x=250:w=150:h=ih:color=0x404040:t=fill'
  // The mark lies across the edge between the two stripes at x = 250, so one even colour can't
  // replace it.
  const mark = 'drawbox=x=200:y=200:w=100:h=90:color=0xffd000:t=fill'
  await film(`${pan},${stripes}`, 'stripes.mp4')
  await film(`${pan},${stripes},${mark}`, 'mark.mp4')
}, 120_000)

/** Grey pictures, each a byte a pixel. */
async function picturesOf(name: string): Promise<Buffer[]> {
  const all = ffmpeg('-i', join(folder, name), '-f', 'rawvideo', '-pix_fmt', 'gray', '-')
  const size = FILM.width * FILM.height
  // Each picture is a view into the one decoded buffer, not a copy.
  return Array.from({ length: all.length / size }, (_, i) => all.subarray(i * size, (i + 1) * size))
}

// Boxes are in pixels of the picture at second 1, which is picture 30. There the post, at 660 on
// the wall, has come to 660 - 4 * 30 = 540. The last entry tells how far the thing is from its box
// at picture n: 120 - 4 * 30 = 0 for the post, and always 0 for what stands still.
test.each([
  [
    'a post in a panning shot',
    'post.mp4',
    'bare.mp4',
    { left: 540, top: 0, right: 576, bottom: 540 },
    (n: number) => 120 - 4 * n,
  ],
  ['a logo on one', 'logo.mp4', 'bare.mp4', { left: 700, top: 60, right: 820, bottom: 120 }, () => 0],
  [
    'a mark on something that stands while all else moves',
    'mark.mp4',
    'stripes.mp4',
    { left: 200, top: 200, right: 300, bottom: 290 },
    () => 0,
  ],
])(
  '%s is not seen again, and nothing flickers',
  async (_, name, bareName, box, shiftAt) => {
    // The hole is handed over in percent of the picture, not in pixels.
    const place = ([x, y]: readonly [number, number]) => ({
      x: (100 * x) / FILM.width,
      y: (100 * y) / FILM.height,
    })
    // Three pixels of room on each side take in edges that the encoder has smeared. For the post
    // this puts corners above and below the picture.
    const hole = [
      [box.left - 3, box.top - 3],
      [box.right + 3, box.top - 3],
      [box.right + 3, box.bottom + 3],
      [box.left - 3, box.bottom + 3],
    ].map(([x, y]) => place([x!, y!]))
    const output = join(folder, `filled-${name}`)
    const made = await fillHole({ path: join(folder, name), start: 0, end: 2, from: 1, hole, output }, job)
    expect(made).toMatchObject({ start: 0, seconds: 2 })
    const [bare, before, after] = await Promise.all([bareName, name, `filled-${name}`].map(picturesOf))
    expect(after).toHaveLength(FRAMES)
    // Every third pixel of the box, moved along with the thing; columns outside the picture are
    // left out.
    const inside = (picture: Buffer, n: number) => {
      const values: number[] = []
      for (let y = box.top; y < box.bottom; y += 3)
        for (let x = box.left; x < box.right; x += 3) {
          const column = x + shiftAt(n)
          if (column >= 0 && column < FILM.width) values.push(picture[y * FILM.width + column]!)
        }
      return values
    }
    const away = (one: Buffer[], n: number) => {
      const [a, b] = [inside(one[n]!, n), inside(bare![n]!, n)]
      return a.length ? Math.abs(mean(a) - mean(b)) : 0
    }
    const frames = Array.from({ length: FRAMES }, (_, n) => n)
    // Proves first that the thing can be seen at all by this measure; otherwise the next check
    // would pass without any filling.
    expect(Math.max(...frames.map((n) => away(before!, n)))).toBeGreaterThan(30)
    expect(Math.max(...frames.map((n) => away(after!, n)))).toBeLessThan(9)
    // What was filled moves with the scene.
    const flicker = frames.slice(1).map((n) => {
      const [now, last] = [inside(after![n]!, n), inside(after![n - 1]!, n - 1)]
      // Only the post can be compared this way. The logo's box stays put while the wall runs
      // through behind it, so its pixels have to change from picture to picture.
      return now.length === last.length && shiftAt(1) !== 0
        ? mean(now.map((code, i) => Math.abs(code - last[i]!)))
        : 0
    })
    expect(Math.max(...flicker)).toBeLessThan(6)
  },
  300_000,
)

test('where something was taken out a second microphone is heard, and no colour shifts', async () => {
  const [path, output] = [join(folder, 'camera.mkv'), join(folder, 'camera.mp4')] as const
  const sounds = ['aevalsrc=0:d=2', 'aevalsrc=0.3*sin(3000*t):d=2'].flatMap((sound) => [
    '-f',
    'lavfi',
    '-i',
    sound,
  ])
  // One picture stream and two sound streams, of which the first is silent and the second a tone.
  const streams = ['-map', '0', '-map', '1', '-map', '2', '-c:a', 'pcm_s16le']
  // Pages take its colours for old ones, and those of its copy for new ones.
  const picture = ['-vf', 'scale=1280:720', '-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-cpu-used', '8']
  ffmpeg('-i', join(folder, 'logo.mp4'), ...sounds, ...streams, ...picture, path)
  const hole = [70, 88].flatMap((x) => [10, 25].map((y) => ({ x, y })))
  await fillHole({ path, start: 0, end: 0.5, from: 0, hole, output }, job)
  const heard = ffmpeg('-i', output, '-vn', '-ac', '1', '-f', 'f32le', '-')
  // Only the tone can reach 0.1, as the other sound is all zeros. The bytes are copied first
  // because a Buffer may be a view into a larger one, whose whole memory would otherwise be read
  // as samples.
  expect(Math.max(...new Float32Array(Uint8Array.from(heard).buffer))).toBeGreaterThan(0.1)
  expect((await readTraits(output)).colours).toEqual((await readTraits(path)).colours)
}, 120_000)
