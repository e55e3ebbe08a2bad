/*
 * Checks effects that depend on another clip or on the time, in the preview and in the film that
 * is exported. Small films with a known square or shape are made first, so the places expected can
 * be worked out by hand. A test builds a state from tracks, middleRow shows it in the page and
 * samples one line of pixels at the frames asked for, and places turns the samples into column
 * numbers. One page serves the whole file, so each test has to show its own state before it reads.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EditorState, MediaItem, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

const WIDTH = 320
const HEIGHT = 180

let app: RunningApp
let folder: string

/** Grey, or with a white square that moves by ten pixels a frame. */
function makeFilm(name: string, filter: string) {
  const source = ['-f', 'lavfi', '-i', `color=gray:s=${WIDTH}x${HEIGHT}:r=25:d=1`]
  const square = ['-f', 'lavfi', '-i', 'color=white:s=20x20:r=25:d=1']
  const film = join(folder, `${name}.mp4`)
  ffmpeg(...source, ...square, '-filter_complex', filter, film)
}

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  // The tests talk to this global inside the page, so none may begin before it is there.
  await app.page.waitForFunction('globalThis.preview')
  folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  // An x of W puts the square just beyond the right edge, which leaves the scene plain grey.
  makeFilm('scene', '[0][1]overlay=x=W:y=0')
  makeFilm('actor', '[0][1]overlay=x=t*250:y=80')
  ffmpeg('-f', 'lavfi', '-i', 'color=white:s=80x180:r=25:d=1', join(folder, 'upright.mp4'))
})
afterAll(() => app?.stop())

/**
 * The id serves as clip, medium and track name at once, so an effect can refer to another clip by
 * the same word. Without an effect id the prepared instance is dropped.
 */
const track = (id: string, effectId?: string, params: Record<string, unknown> = {}): TimelineTrack => {
  const instance = {
    instanceId: 'i',
    effectId: effectId ?? '',
    name: '',
    enabled: true,
    params,
    keyframes: {},
  }
  const clip: TimelineClip = { id, type: 'video', mediaId: id, start: 0, duration: 1 }
  return {
    id: `track-${id}`,
    name: id,
    type: 'video',
    clips: [{ ...clip, effectInstances: effectId ? [instance] : [] }],
  }
}

const timelineOf = (...tracks: TimelineTrack[]): Partial<EditorState> => ({
  fps: 25,
  canvasWidth: WIDTH,
  canvasHeight: HEIGHT,
  tracks,
  media: ['scene', 'actor', 'upright'].map(
    (id) =>
      ({
        id,
        name: id,
        type: 'video',
        path: join(folder, `${id}.mp4`),
        fps: 25,
        duration: 1,
        width: id === 'upright' ? 80 : WIDTH,
        height: HEIGHT,
      }) as MediaItem,
  ),
})

/** What lies in the middle row of the clip's picture at each frame, every ten pixels: [grey, alpha]. */
const middleRow = (state: Partial<EditorState>, isExport: boolean, frames: number[]) =>
  app.page.evaluate(
    async (state, isExport, frames) => {
      preview.show(state, isExport)
      const rows: number[][][] = []
      for (const frame of frames) {
        // Frames are counted at 25 a second, so frame 12 is sought at 0.48 seconds.
        preview.seek(frame / 25)
        // Reading before the page has settled could still meet the picture of the frame before.
        await preview.api.settle()
        const canvas = document.querySelector<HTMLCanvasElement>('canvas[data-frame-ready]')!
        const { data } = canvas.getContext('2d')!.getImageData(0, 90, 320, 1)
        // Takes red and alpha from the middle of each block of ten pixels: a pixel has four codes,
        // so sample 12 begins at 12 * 40 + 20 = 500, which is pixel 125.
        rows.push(Array.from({ length: 32 }, (_, i) => [data[i * 40 + 20]!, data[i * 40 + 23]!]))
      }
      return rows
    },
    state,
    isExport,
    frames,
  )

const places = (row: number[][], isThere: (pixel: number[]) => boolean) =>
  row.flatMap((pixel, i) => (isThere(pixel) ? [i] : []))

const scene = track('scene')
// The scene serves as the reference even where it is itself hidden, switched off or a guide.
test.each([
  [false, 'seen', scene],
  [true, 'seen', scene],
  [false, 'on a hidden track', { ...scene, hidden: true }],
  [true, 'on a hidden track', { ...scene, hidden: true }],
  [true, 'switched off', { ...scene, clips: scene.clips.map((clip) => ({ ...clip, disabled: true })) }],
  [true, 'a guide', { ...scene, clips: scene.clips.map((clip) => ({ ...clip, guideLayer: true })) }],
])('a clip keeps what its empty scene does not show, film: %s, scene %s', async (isExport, _, empty) => {
  const matte = { referenceLayer: 'scene', tolerance: 10, softness: 5 }
  // In frame 12 the square covers the pixels 120 to 139, hence the samples 12 and 13.
  const [row] = await middleRow(timelineOf(track('actor', 'differenceMatte', matte), empty), isExport, [12])
  expect(places(row!, ([, alpha]) => alpha! > 200)).toEqual([12, 13])
})

test('another clip masks one in its own shape', async () => {
  const state = timelineOf(track('actor', 'setMatte', { matteLayer: 'upright' }), track('upright'))
  const [row] = await middleRow(state, true, [2])
  // The upright film is 80 pixels wide and stands in the middle of 320, from 120 to 199: samples
  // 12 to 19.
  expect(places(row!, ([, alpha]) => alpha! > 200)).toEqual([12, 13, 14, 15, 16, 17, 18, 19])
})

/**
 * Gives copies with new times, since the shared scene must stay as it is for the other rows.
 */
const during = (one: TimelineTrack, start: number, duration: number): TimelineTrack => ({
  ...one,
  clips: one.clips.map((clip) => ({ ...clip, start, duration })),
})

test.each([
  [false, 'a clip', [], 32],
  [true, 'a clip', [], 32],
  [false, 'each piece of a cut clip', [during(scene, 0.6, 0.4)], 0],
  [true, 'each piece of a cut clip', [during(scene, 0.6, 0.4)], 0],
])('film: %s, %s masks another one only while it is there', async (isExport, _, next, later) => {
  const matte = { matteLayer: ['upright', ...next.map(({ name }) => name)] }
  const state = timelineOf(track('actor', 'setMatte', matte), during(track('upright'), 0.2, 0.4), ...next)
  // The mask lasts from 0.2 to 0.6 seconds. Frame 2 at 0.08 lies before it and stays whole with 32
  // samples, frame 8 at 0.32 keeps the 8 of the upright shape, and frame 18 at 0.72 comes after
  // it. There the clip is whole again, unless the grey scene follows as the next piece and leaves
  // no sample above 200.
  const rows = await middleRow(state, isExport, [2, 8, 18])
  expect(rows.map((row) => places(row, ([, alpha]) => alpha! > 200).length)).toEqual([32, 8, later])
})

test.each([false, true])('a slower frame rate holds pictures, film: %s', async (isExport) => {
  const state = timelineOf(track('actor', 'posterize-time', { fps: 6 }))
  // Six pictures a second begin at 0.167 and 0.333 seconds, which first show at frames 5 and 9.
  // Frame 8 at 0.32 therefore still holds frame 5, and frame 12 at 0.48 holds frame 9.
  const rows = await middleRow(state, isExport, [5, 8, 9, 12])
  expect(rows.map((row) => places(row, ([grey]) => grey! > 200)[0])).toEqual([5, 5, 9, 9])
})

test('it holds them while the clip plays as well', async () => {
  const state = timelineOf(track('actor', 'posterize-time', { fps: 6 }))
  const seen = await app.page.evaluate(async (state) => {
    preview.show(state)
    preview.seek(0)
    await preview.api.settle()
    preview.clock.play()
    const seen: number[] = []
    while (preview.clock.getTime() < 0.9) {
      await new Promise(requestAnimationFrame)
      const canvas = document.querySelector<HTMLCanvasElement>('canvas[data-frame-ready]')
      const row =
        canvas?.width && canvas.getContext('2d')!.getImageData(0, canvas.height / 2, canvas.width, 1)
      // Divides the first bright pixel by the canvas width, so the place is a share of the picture
      // whatever size the player draws at.
      if (row) seen.push(row.data.findIndex((code, i) => i % 4 === 0 && code > 200) / 4 / canvas.width)
    }
    preview.clock.pause()
    return seen
  }, state)
  // The picture goes on in steps, and never back to one that is over.
  expect(seen).toEqual(seen.toSorted((a, b) => a - b))
  // Steps of a 32nd are ten pixels of the film. Up to 0.9 seconds six held pictures fit, and one
  // more is allowed; without holding there would be more than twenty places.
  expect(new Set(seen.map((place) => Math.round(place * 32))).size).toBeLessThanOrEqual(7)
})
