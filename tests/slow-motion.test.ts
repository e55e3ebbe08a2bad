/*
 * Checks slowed-down video in the preview of a running app by measuring bright pixels on its
 * canvases. FFmpeg draws a bright square that crosses a black film, the page plays it in a clip at
 * quarter speed, and one row of the canvas tells where the square is and how wide. A single test
 * goes through computed pictures, mixed ones, mixed ones with an effect, and clips taken away in
 * mid-work, with the same film and state throughout.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createEffectInstance } from '@/common/editing/effects/instances'
import type { EditorState } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app?.stop())

test('at quarter speed something that moves 8 pixels a picture moves 2', async () => {
  const folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  const path = join(folder, 'ball.mp4')
  // The square moves 240 / 30 = 8 pixels a picture. The loop holds one picture of the pattern, so
  // that nothing but its place changes, and a luma of at least 110 sets it off from the black.
  const scene =
    'color=black:s=320x180:r=30:d=1[b];testsrc2=s=64x64:r=30,loop=-1:1,setpts=N/30/TB,gblur=3,lutyuv=y=val/2+110[p]'
  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    `${scene};[b][p]overlay=x=240*t:y=58:shortest=1`,
    '-crf',
    '12',
    '-pix_fmt',
    'yuv420p',
    path,
  )
  const size = { width: 320, height: 180 }
  const state: Partial<EditorState> = {
    fps: 30,
    canvasWidth: size.width,
    canvasHeight: size.height,
    tracks: [
      {
        id: 't',
        name: 'Main Track',
        type: 'video',
        clips: [
          {
            id: 'c',
            type: 'video',
            mediaId: 'm',
            start: 0,
            duration: 4,
            speed: { mode: 'standard', rate: 0.25 },
            frameBlending: 'pixel-motion',
          },
        ],
      },
    ],
    media: [{ id: 'm', name: 'm', type: 'video', path, fps: 30, duration: 1, ...size }],
  }
  await app.page.evaluate((state) => preview.show(state, true), state)
  /** Where the bright square begins in the film's frame. */
  const middleAt = (frame: number) =>
    app.page.evaluate(
      async (time) => {
        // The millisecond that is added to the time keeps rounding from landing in the picture
        // before.
        preview.seek(time)
        await preview.api.settle()
        const canvas = document.querySelector<HTMLCanvasElement>('[data-preview-container] canvas')!
        // The square covers rows 58 to 121, so row 90 cuts through its middle.
        const { data } = canvas.getContext('2d')!.getImageData(0, 90, canvas.width, 1)
        const bright = Array.from({ length: canvas.width }, (_, x) => x).filter((x) => data[x * 4 + 1]! > 60)
        return bright.reduce((sum, x) => sum + x, 0) / bright.length
      },
      frame / 30 + 0.001,
    )
  const places: number[] = []
  for (let frame = 40; frame <= 48; frame++) places.push(await middleAt(frame))
  // Frame 40 at quarter speed is picture 10 of the source: the square begins at 80 and has its
  // middle at 80 + 32 = 112. Each further frame adds a quarter of 8 pixels.
  for (const [i, place] of places.entries()) expect(Math.abs(place - 112 - 2 * i)).toBeLessThanOrEqual(1)

  // While the playhead stands, too: the square is seen twice where pictures are mixed, and once where they are computed.
  const [track] = state.tracks!
  const mixed = { ...track!, clips: [{ ...track!.clips[0]!, frameBlending: 'frame-mix' as const }] }
  // One square is 64 columns wide, two mixed ones that lie 8 pixels apart cover 72, and 69 tells
  // them apart.
  const widthOfSquare = (which: '' | '[data-frame-ready]' = '') =>
    app.page.$$eval(`[data-preview-container] canvas${which}` as const, (surfaces) => {
      const widths = surfaces.map((canvas) => {
        const { data } = canvas.getContext('2d')!.getImageData(0, 90, canvas.width, 1)
        return data.filter((value, i) => i % 4 === 1 && value > 20).length
      })
      return Math.max(...widths)
    })
  await app.page.evaluate(
    (state) => {
      preview.show(state)
      // This is frame 34, and 34 / 4 = 8.5 lies halfway between two source pictures, where mixing
      // shows both. Frames 38 and 42 further down do so as well.
      preview.seek(1 + 4 / 30)
    },
    { ...state, tracks: [mixed] },
  )
  await expect.poll(() => widthOfSquare()).toBeGreaterThan(69)
  await app.page.evaluate((state) => preview.change(state), state)
  await expect.poll(() => widthOfSquare()).toBeLessThan(69)

  // Effects work on the same picture, also once the playhead has jumped.
  const effectInstances = [createEffectInstance('shiftChannels')!]
  const changed = { ...track!, clips: [{ ...mixed.clips[0]!, effectInstances }] }
  await app.page.evaluate((state) => preview.show(state), { ...state, tracks: [changed] })
  for (const frame of [34, 38, 42]) {
    await app.page.evaluate((time) => preview.seek(time), frame / 30)
    // A poll ends at the first match, and the picture from before the jump may be wide enough
    // already.
    await new Promise((resolve) => setTimeout(resolve, 1000))
    await expect.poll(() => widthOfSquare('[data-frame-ready]')).toBeGreaterThan(69)
  }

  // A clip that goes away while its picture is still computed is nobody's failure.
  const failures: string[] = []
  app.page.on('pageerror', (error) => failures.push(String(error)))
  // Twenty rounds take the clip away after 0 to 95 ms, each at another place in the film, to meet
  // the work at different stages.
  for (let wait = 0; wait < 100; wait += 5)
    await app.page.evaluate(
      async (state, wait) => {
        preview.show(state)
        preview.seek(1 + wait / 50)
        await new Promise((resolve) => setTimeout(resolve, wait))
        preview.show({ ...state, tracks: [] })
      },
      state,
      wait,
    )
  // Errors of work that ends late still have time to arrive.
  await app.page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 500)))
  expect(failures).toEqual([])
})
