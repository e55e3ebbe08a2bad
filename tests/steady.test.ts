/*
 * Checks in the preview page that a shaken film is held steady and that split layouts fill the
 * canvas. For the first, FFmpeg makes a film with known jumps, the app measures its motion, and
 * `marks` follows a magenta square through screenshots with and without the correction. The second
 * counts the colours of one screenshot. Both share the app and the folder that `beforeAll`
 * creates.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SPLIT_LAYOUTS, splitLayoutProps } from '@/common/layout'
import { STEADY_DEFAULTS, steady } from '@/common/motion'
import type { EditorState, MediaItem, Stabilization, TimelineClip } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

const SECONDS = 2
const FRAMES = 30 * SECONDS
let app: RunningApp
let film: string

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
  const folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  const still = join(folder, 'still.png')
  film = join(folder, 'shaky.mp4')
  // 20 pixels wide around 1200, 700, the middle of the still. The scene loses its colours before
  // the square is drawn, so nothing else in it is magenta; the other way round, the square would
  // turn grey too.
  const mark = 'drawbox=x=1190:y=690:w=20:h=20:color=magenta:t=fill'
  const scene = 'mandelbrot=size=2400x1400:maxiter=200:start_scale=0.6'
  ffmpeg('-f', 'lavfi', '-i', scene, '-frames:v', '1', '-vf', `hue=s=0,${mark}`, still)
  // A pan of 2 pixels a picture, and jumps of 12 pixels either way.
  const crop = "crop=1920:1080:x='150+2*n+12*(mod(n*7,3)-1)':y='150+12*(mod(n*5,3)-1)'"
  const encode = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '14', '-pix_fmt', 'yuv420p']
  // The first three windows begin at x 138, 152, 166 and y 138, 162, 150. The last one reaches x
  // 280 at most, and 280 + 1920 is still within the 2400 of the still.
  ffmpeg('-loop', '1', '-framerate', '30', '-t', `${SECONDS}`, '-i', still, '-vf', crop, ...encode, film)
}, 300_000)
afterAll(() => app?.stop())

/**
 * `own` comes last and may replace the length or add a speed. Without a stabilization the film is
 * shown as shaken as it is.
 */
const timelineOf = (stabilization?: Stabilization, own?: Partial<TimelineClip>): Partial<EditorState> => ({
  fps: 30,
  tracks: [
    {
      id: 't',
      name: 'Main Track',
      type: 'video',
      clips: [{ id: 'c', type: 'video', mediaId: 'm', start: 0, duration: SECONDS, stabilization, ...own }],
    },
  ],
  media: [
    {
      id: 'm',
      name: 'm',
      type: 'video',
      path: film,
      fps: 30,
      duration: SECONDS,
      width: 1920,
      height: 1080,
      codec: 'h264',
    } as MediaItem,
  ],
})

/** Where the mark stands on the canvas in some frames. */
async function marks(state: Partial<EditorState>, frames: readonly number[], exportMode: boolean) {
  await app.page.evaluate((state, exportMode) => preview.show(state, exportMode), state, exportMode)
  const places: { x: number; y: number }[] = []
  for (const frame of frames) {
    await app.page.evaluate(async (time) => {
      preview.seek(time)
      await preview.api.settle()
      await preview.onScreen()
    }, frame / 30)
    const picture = await app.page.screenshot({ encoding: 'base64' })
    places.push(
      await app.page.evaluate(async (picture) => {
        const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob())
        const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!
        context.drawImage(bitmap, 0, 0)
        const { data } = context.getImageData(0, 0, bitmap.width, bitmap.height)
        const sum = { x: 0, y: 0, count: 0 }
        // Encoding and scaling blur the pure magenta, hence limits instead of exact values. `i`
        // counts bytes, four a pixel: in a picture 1000 wide, 8020 is pixel 2005, column 5 of row
        // 2.
        for (let i = 0; i < data.length; i += 4)
          if (data[i]! > 180 && data[i + 1]! < 90 && data[i + 2]! > 180) {
            sum.x += (i / 4) % bitmap.width
            sum.y += Math.floor(i / 4 / bitmap.width)
            sum.count++
          }
        const canvas = document.querySelector<HTMLElement>('[data-preview-container]')!
        // Screenshot pixels for one canvas pixel: how much the canvas is shrunk in the window,
        // times the density of the screenshot. A canvas shown at half its size with a density of 2
        // gives 1.
        const scale =
          (canvas.getBoundingClientRect().width / canvas.offsetWidth) * (bitmap.width / innerWidth)
        // Counted from the corner of the window, not of the canvas, which does not matter as only
        // steps are compared. Without any magenta this is NaN, and the comparisons below fail.
        return { x: sum.x / sum.count / scale, y: sum.y / sum.count / scale }
      }, picture),
    )
  }
  return places
}

/**
 * `slice(1)` drops the first place, so `places[i]` is the one before. Seven places give six steps.
 */
const stepsOf = (places: readonly { x: number; y: number }[]) =>
  places.slice(1).map(({ x, y }, i) => ({ x: x - places[i]!.x, y: y - places[i]!.y }))
const most = (values: readonly number[]) => Math.max(...values.map(Math.abs))

test('a shaken film is steady in the window and in a film, and still pans', async () => {
  const path = film
  const motion = await app.page.evaluate(
    (path, end) => globalThis.desktopApi!.motion.camera({ path, start: 0, end }),
    path,
    SECONDS,
  )
  // One move for each picture, 60 for the two seconds.
  expect(motion.moves).toHaveLength(FRAMES)
  const { width, height } = motion
  const record: Stabilization = { status: 'applied', ...steady(motion, STEADY_DEFAULTS), width, height }
  const frames = Array.from({ length: 7 }, (_, i) => 20 + i)
  const shaken = stepsOf(await marks(timelineOf(), frames, false))
  // Proves that the shaking is there and that the mark is found; the source jumps by 12 or 24
  // pixels in height.
  expect(most(shaken.map(({ y }) => y))).toBeGreaterThan(10)
  for (const exportMode of [false, true]) {
    const steps = stepsOf(await marks(timelineOf(record), frames, exportMode))
    // The crop moves right by 2 pixels a picture, so the mark moves left by 2, and adding 2 leaves
    // the error.
    expect(most(steps.map(({ x }) => x + 2))).toBeLessThan(3)
    expect(most(steps.map(({ y }) => y))).toBeLessThan(3)
    // Six steps of -2 make -12. A film nailed to one place would be steady too, but would come out
    // near 0.
    const way = steps.reduce((sum, { x }) => sum + x, 0)
    expect(way).toBeLessThan(-8)
    expect(way).toBeGreaterThan(-18)
  }
  // Slowed down, the pictures between two of the source are as steady.
  const slowed = {
    duration: 2 * SECONDS,
    speed: { mode: 'standard', rate: 0.5 },
    frameBlending: 'pixel-motion',
  }
  // At half the speed, the frames 40 to 46 show the source from 20 to 23, every other one between
  // two of its pictures.
  const slow = timelineOf(record, slowed as Partial<TimelineClip>)
  const steps = stepsOf(
    await marks(
      slow,
      frames.map((frame) => frame + 20),
      true,
    ),
  )
  expect(most(steps.map(({ y }) => y))).toBeLessThan(3)
}, 600_000)

test('three quarters over a full frame leave no gap', async () => {
  const canvas = { width: 1920, height: 1080 }
  // The red picture fills the canvas, and the others cover three quarters of it. Red remains at
  // the bottom right.
  const colours = { none: 'red', 'quad-tl': 'lime', 'quad-tr': 'blue', 'quad-bl': 'yellow' }
  const clips = Object.entries(colours).map(([id, colour], i) => {
    const path = join(app.projectsRoot, 'film', `${colour}.png`)
    ffmpeg('-f', 'lavfi', '-i', `color=${colour}:s=1920x1080`, '-frames:v', '1', path)
    const props = splitLayoutProps(SPLIT_LAYOUTS.find((layout) => layout.id === id)!, canvas)
    const media = { id, name: id, type: 'image', path, ...canvas } as MediaItem
    const clip: TimelineClip = { id, type: 'image', mediaId: id, start: 0, duration: 2, props }
    return { media, track: { id: `track-${i}`, name: `V${i}`, type: 'video' as const, clips: [clip] } }
  })
  // Reversed, so that the full red picture is on the last track. It has to lie beneath the others,
  // or it would hide them.
  const state = { tracks: clips.map(({ track }) => track).reverse(), media: clips.map(({ media }) => media) }
  await app.page.evaluate(async (state) => {
    preview.show(state, true)
    preview.seek(0.5)
    await preview.api.settle()
    await preview.onScreen()
  }, state)
  const shot = await app.page.screenshot({ encoding: 'base64' })
  const counts = await app.page.evaluate(async (shot) => {
    const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${shot}`)).blob())
    const box = document.querySelector('[data-preview-container]')!.getBoundingClientRect()
    const ratio = bitmap.width / innerWidth
    const [width, height] = [Math.round(box.width * ratio), Math.round(box.height * ratio)]
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    // Shifts the screenshot so that just the canvas falls into the drawing area.
    context.drawImage(bitmap, -Math.round(box.left * ratio), -Math.round(box.top * ratio))
    const { data } = context.getImageData(0, 0, width, height)
    const counts: Record<string, number> = {}
    for (let i = 0; i < data.length; i += 4) {
      // One digit each for red, green and blue: red becomes 100, lime 010, blue 001 and yellow
      // 110.
      const colour = [data[i]!, data[i + 1]!, data[i + 2]!].map((value) => (value > 127 ? 1 : 0)).join('')
      counts[colour] = (counts[colour] ?? 0) + 4 / data.length
    }
    return counts
  }, shot)
  // A gap in another colour, such as black with 000, would add a key, even if it were a single
  // pixel.
  expect(Object.keys(counts).toSorted()).toEqual(['001', '010', '100', '110'])
  for (const share of Object.values(counts)) expect(share).toBeCloseTo(0.25, 2)
})
