/*
 * Exports short films from graphics and measures the pixels that come out. Desk builds a graphic
 * document, buildGraphicClip or graphicAsClips turns it into timeline clips, and film lays those
 * over a grey video and has the application export them. framesOf then decodes the result into raw
 * pictures for the tests to compare. The application and the grey video are made once and shared,
 * so each film needs a name of its own.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildGraphicClip, graphicAsClips } from '@/common/graphics'
import { Desk, SECOND } from '@/common/graphics/testing'
import { toLocalMediaUrl } from '@/common/media/address'
import type { TimelineClip } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { makeFilm, payloadOf, requestOf } from './exports'
import { ffmpeg } from './helpers'
import { psnr } from './measure'
import './preview-page'

let app: RunningApp
let folder: string

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
  folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  // Grey with 64 in each channel, dark enough to tell from white and red and bright enough to tell
  // from black. It lasts three seconds, one more than the films made from it.
  const grey = 'color=0x404040:s=640x360:r=30:d=3'
  ffmpeg('-f', 'lavfi', '-i', grey, '-pix_fmt', 'yuv420p', join(folder, 'grey.mp4'))
})
afterAll(() => app.stop())

const size = { width: 640, height: 360 }

/** A white square that moves ten pixels a frame, and a red word. */
function movingSquare() {
  // From x 10 to x 610 in two seconds makes 600 pixels over 60 frames, so ten a frame. The
  // position is the middle of the square: with a width of 20, its left edge starts at 0.
  const work = new Desk()
    .run('comp.settings', { ...size, background: 'transparent' })
    .run('layer.new.solid', { layerId: 'S', color: '#ffffff', size: [20, 20], position: [10, 100] })
    .run('prop.toggleAnimated', { layerId: 'S', path: 'transform/position', t: 0 })
    .run('prop.set', { layerId: 'S', path: 'transform/position', value: [610, 100], t: 2 * SECOND })
    .run('layer.new.text', { text: { content: 'Größe', size: 100, color: '#ff0000' }, position: [320, 250] })
  return work.doc
}

/**
 * The clips lie on the first track, above the grey film on the second. The result is handed back
 * unchecked, because one test expects the export to fail.
 */
async function film(name: string, clips: TimelineClip[], canvas = size) {
  const outputPath = join(folder, `${name}.mp4`)
  const url = toLocalMediaUrl(join(folder, 'grey.mp4'))
  const payload = payloadOf({
    tracks: [clips, [{ id: 'v', type: 'video', mediaId: 'm', duration: 2 }]],
    media: [{ id: 'm', name: 'm', type: 'video', fps: 30, duration: 3, url }],
    ...canvas,
    seconds: 2,
  })
  return { result: await makeFilm(app, requestOf(payload, outputPath)), outputPath }
}

/** The frames of a film, three bytes a pixel. */
function framesOf(path: string): Buffer[] {
  const all = ffmpeg('-i', path, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
  // Relies on size, here 640 × 360 × 3 = 691200 bytes a frame. A film exported on another canvas
  // would be cut in the wrong places.
  const bytes = size.width * size.height * 3
  return Array.from({ length: all.length / bytes }, (_, i) => all.subarray(i * bytes, (i + 1) * bytes))
}

test('a graphic whose font is not there says so', async () => {
  const doc = new Desk().run('comp.settings', size).run('layer.new.text', {
    text: { content: 'Ende', font: 'Brandon Grotesque' },
  }).doc
  // The font is named in the result instead of being silently replaced.
  const { result } = await film('font', [buildGraphicClip({ doc, duration: 2, canvas: size })!])
  expect(result).toMatchObject({ undrawnEffects: ['Brandon Grotesque'] })
})

test('a graphic plays over a film, each frame at its place', async () => {
  const clip = buildGraphicClip({ doc: movingSquare(), duration: 2, canvas: size })!
  const { result, outputPath } = await film('square', [clip])
  expect(result).toMatchObject({ success: true, staleFrames: 0 })
  const frames = framesOf(outputPath)
  // Two seconds at thirty frames.
  expect(frames).toHaveLength(60)
  const pixel = (frame: Buffer, x: number, y: number) => [
    ...frame.subarray((y * size.width + x) * 3).subarray(0, 3),
  ]
  // Row 100 crosses the square but not the red word further down. The limit of 150 lies between
  // the grey at 64 and the white at 255, which leaves room for compression losses.
  const leftOfSquare = (frame: Buffer) => {
    for (let x = 0; x < size.width; x++) if (pixel(frame, x, 100)[0]! > 150) return x
    return -1
  }
  // Frame 0 must give 0, frame 1 gives 10 and frame 59 gives 590. A frame that is repeated,
  // dropped or late shows up as a step of the wrong size.
  expect(frames.map(leftOfSquare)).toEqual(frames.map((_, k) => 10 * k))
  const red = (frame: Buffer) => {
    let count = 0
    // White also has a high red value, so green must be low as well to count only the word.
    for (let i = 0; i < frame.length; i += 3) if (frame[i]! > 180 && frame[i + 1]! < 80) count++
    return count
  }
  expect(red(frames[30]!)).toBeGreaterThan(3000)
  // A spot that neither square nor word touches. The film has to show through there, where an
  // opaque black background would give about 0.
  expect(pixel(frames[30]!, 5, 300)[0]).toBeGreaterThan(50)
})

test('a graphic fills a film of an odd size up to its edges', async () => {
  // Both sides are odd, and the film comes out one pixel smaller each way, since video with halved
  // colour resolution needs even sides.
  const canvas = { width: 375, height: 267 }
  const { doc } = new Desk()
    .run('comp.settings', { ...canvas, background: 'transparent' })
    .run('layer.new.solid', { color: '#ffffff' })
  const { result, outputPath } = await film('odd', [buildGraphicClip({ doc, duration: 2, canvas })!], canvas)
  expect(result).toMatchObject({ success: true })
  const first = ffmpeg('-i', outputPath, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'gray', '-')
  expect(first).toHaveLength(374 * 266)
  // Takes the darkest pixel of the frame, so a single line of the grey film left showing at an
  // edge is enough to fail.
  expect(first.reduce((least, value) => Math.min(least, value))).toBeGreaterThan(245)
})

test('words stand where they stood when a graphic is laid on the timeline in layers', async () => {
  const { doc } = new Desk()
    .run('comp.settings', { ...size, background: 'transparent' })
    .run('layer.new.text', { text: { content: 'Größe', size: 150 }, position: [320, 180] })
  const { clips } = graphicAsClips(doc)!
  expect(clips.map(({ type }) => type)).toEqual(['text'])
  // The same words are exported twice, once inside a graphic and once as a text clip. The two
  // exports run one after the other.
  const films = [
    await film('whole', [buildGraphicClip({ doc, duration: 2, canvas: size })!]),
    await film('words', clips),
  ]
  const [whole, words] = films.map(({ outputPath }) => framesOf(outputPath)[30]!)
  // In the usual measure for eight-bit values, 22 decibels is a root mean square error of about 20
  // steps. That forgives slightly different edges of the letters, but not words in another place.
  expect(psnr(whole!, words!)).toBeGreaterThan(22)
})

test('a film ends with the name of what it can not show', async () => {
  const work = new Desk(movingSquare())
  // No test creates this picture. The export has to stop and name both the clip and the layer, so
  // that somebody can find the cause.
  work.run('layer.new.solid', { name: 'Logo', image: join(folder, 'gone.png') })
  const { result } = await film('gone', [
    buildGraphicClip({ doc: work.doc, duration: 2, canvas: size, name: 'Vorspann' })!,
  ])
  expect(result).toMatchObject({ success: false })
  expect((result as { error: string }).error).toContain('„Vorspann“ lässt sich nicht zeichnen (Ebene „Logo“)')
})
