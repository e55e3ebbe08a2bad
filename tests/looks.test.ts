/*
 * Checks that a clip with colours, crop and vignette looks the same in the preview, in the export
 * and on a finer canvas. One page is kept for all pictures: `picture` shows a timeline in it,
 * photographs it and turns the photo into raw bytes that can be compared one by one.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EditorState, MediaItem } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg, testFolder } from './helpers'
import './preview-page'

const folder = testFolder('looks')
let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})
// `app` is still undefined if the start failed; the `?.` keeps that first error from being joined
// by a second.
afterAll(() => app?.stop())

const LOOK = {
  brightness: 90,
  lutPreset: 'noir',
  vignette: 40,
  cropLeft: 20,
  cropTop: 10,
  simpleColor: { adjust: { color: { temperature: 60 } } },
}

/**
 * One clip of 2 seconds in the size of the canvas, so what differs from the plain film comes from
 * `LOOK`.
 */
const timelineOf = (path: string): Partial<EditorState> => ({
  fps: 30,
  canvasWidth: 960,
  canvasHeight: 540,
  tracks: [
    {
      id: 't',
      name: 'Main Track',
      type: 'video',
      clips: [{ id: 'c', type: 'video', mediaId: 'm', start: 0, duration: 2, props: LOOK }],
    },
  ],
  media: [
    { id: 'm', name: 'm', type: 'video', path, fps: 30, duration: 2, width: 960, height: 540 } as MediaItem,
  ],
})

/**
 * Gives three bytes per pixel, row after row from the top left, in the size of the container on
 * screen and not of the canvas. The page must have settled and drawn before the photo is taken.
 * All calls write the same file, so they have to run one after another.
 */
async function picture(state: Partial<EditorState>, isExport: boolean): Promise<Buffer> {
  await app.page.evaluate(
    async (state, isExport) => {
      preview.show(state, isExport)
      preview.seek(0.8)
      await preview.api.settle()
      await preview.onScreen()
    },
    state,
    isExport,
  )
  const file = join(folder, 'picture.png')
  writeFileSync(file, await (await app.page.$('[data-preview-container]'))!.screenshot())
  return ffmpeg('-i', file, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
}

/**
 * Names the colour space in the file, so that no decoder has to guess it from the picture's size.
 */
const COLOURS = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709']

test('a film has a clip’s colours, crop and vignette as the preview does, and so has a finer one', async () => {
  const films = join(app.projectsRoot, 'film')
  mkdirSync(films, { recursive: true })
  const path = join(films, 'colours.mp4')
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=960x540:r=30:d=2', '-pix_fmt', 'yuv420p', ...COLOURS, path)
  // The film comes first: nothing of its looks is loaded yet.
  const exported = await picture(timelineOf(path), true)
  const shown = await picture(timelineOf(path), false)
  // The corner is cut away, the middle is not.
  const [corner, middle] = [0, shown.length / 2 + shown.length / 1080 / 2]
  // Offset 0 is the top left pixel: cut away means that all three of its bytes are 0. In the
  // middle a single byte above 0 is enough.
  expect(shown.subarray(corner, corner + 3).every((code) => code === 0)).toBe(true)
  expect(shown.subarray(middle, middle + 3).some((code) => code > 0)).toBe(true)
  // The two awaits run in order, as both need the same page and the same file.
  const [hd, finer] = [
    await picture({ ...timelineOf(path), canvasWidth: 1920, canvasHeight: 1080 }, false),
    await picture({ ...timelineOf(path), canvasWidth: 3840, canvasHeight: 2160 }, false),
  ]
  // Scaled edges differ a little.
  for (const [one, other] of [
    [shown, exported],
    [hd, finer],
  ] as const) {
    // Counts bytes, not pixels. 100 against 106 still passes, 100 against 107 is counted, and
    // fewer than one in a hundred may be.
    const different = one.reduce((count, code, i) => count + Number(Math.abs(code - other[i]!) > 6), 0)
    expect(different / one.length).toBeLessThan(0.01)
  }
})
