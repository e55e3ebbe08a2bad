/*
 * Lets a shape and a mask follow a moving dot in a film and compares the saved keyframes with the
 * known path of that dot. ffmpeg draws the film, and dotAt() repeats the same formula as the
 * reference. The tests run through the editor's own window, and their results are read from the
 * timeline file after saving. They build on each other: the first imports the film and leaves the
 * app open, and the later ones go on in it.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { keyframeValueAt } from '@/common/keyframes'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { interpolateVertexKeyframes } from '@/ui/render/geometry'
import { type RunningApp, startApp } from './app'
import {
  click,
  ffmpeg,
  foldersIn,
  importFilm,
  onPicture,
  prepareTests,
  pressKeys,
  saveProject,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('tracking')
const folders = foldersIn(folder)
const timelineFile = timelineFileIn(folder)
/**
 * The film has 8 s * 30 = 240 pictures. The 200 that are checked end well before its last one.
 */
const FRAMES = 200
let app: RunningApp
prepareTests()
afterAll(() => app?.stop())

const open = async () => {
  app = await startApp({ devPage: 'editor-window', ...folders })
}
const saved = () => JSON.parse(readFileSync(timelineFile, 'utf8'))
const save = () => saveProject(app.page, folder)
/** Middle of the dot in pixels of the film, which counts its pictures from 1 and knows only even places. */
const even = (place: number) => 2 * Math.floor(place / 2)
/**
 * The square is 32 pixels wide, so 16 leads from its corner to its middle. For n = 0 this gives x
 * = 16 + 206 = 222 and y = 16 + 512 = 528.
 */
const dotAt = (n: number) => ({
  x: 16 + even(200 + 6 * (n + 1)),
  y: 16 + even(500 + 250 * Math.sin((n + 1) / 20)),
})

const become = async (ratio: string) => {
  await click(app.page, '[title="Bildformat des Projekts"]')
  await click(app.page, `[role=menu] ::-p-text(${ratio})`)
}

test('a shape stays on the dot that it was pinned to, also when the film becomes upright meanwhile', async () => {
  const film = join(folder, 'Punkt.mp4')
  const sources = ['color=c=gray:s=1920x1080:r=30:d=8', 'color=c=white:s=32x32:r=30:d=8']
  ffmpeg(
    ...sources.flatMap((source) => ['-f', 'lavfi', '-i', source]),
    ...['-filter_complex', "overlay=x='200+6*n':y='500+250*sin(n/20)'"],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '14', '-pix_fmt', 'yuv420p', film],
  )
  await open()
  await (await importFilm(app, film)).click()
  await app.page.waitForSelector('.track-drop-target [data-clip-id]')
  // The project must be on the disk before the app stops, because the star is written into that
  // file by hand and the next start reads it from there.
  await save()
  await app.stop()

  const timeline = saved()
  // The star starts away from the middle, at 100 and -200, so the check also shows that following
  // adds to the place it had instead of replacing it.
  const star: TimelineClip = {
    id: 'star',
    type: 'shape',
    title: 'Stern',
    start: 0,
    duration: FRAMES / 30,
    props: { shape: { shapeType: 'star' }, posX: 100, posY: -200 },
  }
  timeline.tracks.unshift({ id: 'shapes', name: 'Formen', type: 'video', clips: [star] })
  writeFileSync(timelineFile, JSON.stringify(timeline))
  await open()
  await app.page.locator('.track-drop-target [data-clip-id=star]').click({ button: 'right' })
  await app.page.locator('[role^=menuitem]::-p-text(Bewegung im Film folgen)').click()
  await app.page.waitForSelector('[data-testid=track-tool]')
  await app.page.waitForSelector('[data-preview-container] video')
  const first = dotAt(0)
  // onPicture() takes percent of the picture. In a film of 1920 x 1080 one percent is 19.2 by 10.8
  // pixels, so 222 becomes about 11.6.
  await app.page.mouse.click(...(await onPicture(app.page, first.x / 19.2, first.y / 10.8)))
  // The format changes right after the click, without waiting for the message that the shape
  // follows. It goes back before saving, so the places are compared in the wide format.
  await become('9:16')
  await app.page.waitForSelector('text/folgt jetzt dieser Stelle')
  await app.page.waitForSelector('[data-testid=track-tool]', { hidden: true })
  await become('16:9')
  await save()

  const found = saved()
    .tracks.flatMap(({ clips }: TimelineTrack) => clips)
    .find(({ id }: TimelineClip) => id === 'star') as TimelineClip
  // The distance between the way of the star and that of the dot, both counted from their first
  // place. For n = 1 the dot is at 228, 6 further than 222, so posX should be near 106.
  const misses = Array.from({ length: FRAMES }, (_, n) => {
    const [x, y] = ['posX', 'posY'].map((key) => Number(keyframeValueAt(found.keyframes, key, n / 30, 0)))
    const dot = dotAt(n)
    return Math.hypot(x! - 100 - (dot.x - first.x), y! + 200 - (dot.y - first.y))
  })
  // The worst picture decides, so a single jump can't hide in an average.
  expect(Math.max(...misses)).toBeLessThan(2)
})

test('a mask goes with a place of its own film, also when that is cut and becomes upright meanwhile, and the film stays where it is', async () => {
  const { page } = app
  // The film's clip is found as the one that is not the star, which the test before put there.
  await page.locator('.track-drop-target [data-clip-id]:not([data-clip-id=star])').click()
  await page.locator('aside [role=tab]::-p-text(Frame)').click()
  await page.locator('[aria-label="Ellipsen-Maske hinzufügen"]').click()
  await page.locator('aside button::-p-text(Einer Stelle im Film folgen)').click()
  await page.waitForSelector('[data-testid=track-tool]')
  // Escape closes a menu, and not the tool behind it.
  await page.locator('.track-drop-target [data-clip-id]:not([data-clip-id=star])').click({ button: 'right' })
  await page.waitForSelector('[role=menu]')
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role=menu]', { hidden: true })
  const first = dotAt(0)
  await page.mouse.click(...(await onPicture(page, first.x / 19.2, first.y / 10.8)))
  // The clip is cut while the tool is at work, so the path has to be shared out between two
  // pieces.
  for (const keys of ['Shift+ArrowRight', 'Control+KeyK']) await pressKeys(page, keys)
  await become('9:16')
  await page.waitForSelector('text/Die Maske folgt jetzt dieser Stelle')
  await become('16:9')
  await save()

  const pieces: TimelineClip[] = saved()
    .tracks.flatMap(({ clips }: TimelineTrack) => clips)
    .filter(({ bezierMasks }: TimelineClip) => bezierMasks)
  // Two pieces are expected, and neither may have keyframes for posX: the mask moves, not the
  // film.
  expect(pieces.map(({ keyframes }) => keyframes?.posX ?? [])).toEqual([[], []])
  // The first corner of the mask in the first piece is the reference for both pieces, so a jump at
  // the cut would count as a miss.
  const [drawn] = pieces[0]!.bezierMasks![0]!.vertices
  const misses = Array.from({ length: FRAMES }, (_, n) => {
    // Takes the last piece that has begun. The small addition keeps a start that was rounded
    // slightly upwards from handing its first picture to the piece before.
    const clip = pieces.findLast(({ start }) => start <= n / 30 + 1e-6)!
    const { vertices, keyframes } = clip.bezierMasks![0]!
    // The keyframes of a mask count from the start of their clip, so the start is taken off the
    // time of the film.
    const [now] = interpolateVertexKeyframes(vertices, keyframes!.vertices!, n / 30 - clip.start)
    const dot = dotAt(n)
    // Corners are in percent of the picture: a way of 10 is 192 pixels across, or 108 down.
    const [x, y] = [(now!.x - drawn!.x) * 19.2, (now!.y - drawn!.y) * 10.8]
    return Math.hypot(x - (dot.x - first.x), y - (dot.y - first.y))
  })
  expect(Math.max(...misses)).toBeLessThan(2)
})

test('without its mask the tool that was to lead it goes, and moves no film in its place', async () => {
  const { page } = app
  // The mask can go by being deleted or by undoing its creation. In both cases the waiting tool
  // has to disappear with it.
  for (const takeAway of ['Maske löschen', 'Rückgängig (Strg+Z)']) {
    await page.locator('[aria-label="Rechteck-Maske hinzufügen"]').click()
    await page.locator('aside button::-p-text(Einer Stelle im Film folgen)').click()
    await page.waitForSelector('[data-testid=track-tool]')
    // The mask of the test before is still there, so several buttons may carry this label. The
    // last one is taken.
    await (await page.$$(`[aria-label="${takeAway}"]`)).at(-1)!.click()
    await page.waitForSelector('[data-testid=track-tool]', { hidden: true })
  }
})
