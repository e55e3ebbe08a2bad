/*
 * Puts different recordings at the path one clip links to, and checks what the editor then
 * reports, shows, plays and refuses to export. The setup links a blue film of six seconds, saves a
 * timeline around it and reloads the page. The first test swaps the file while the app is stopped,
 * the second while it runs. Both share the app, the page and the recording, and the second begins
 * with the orange film that the first one accepted, so their order matters.
 */
import { appendFileSync, mkdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import {
  button,
  click,
  ffmpeg,
  foldersIn,
  prepareTests,
  pressKeys,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('cards')
const folders = foldersIn(folder)
const recording = join(folder, 'Karte/CLIP/C0003.MP4')
let app: RunningApp
let page: Page

const start = async () => {
  app = await startApp({ ...folders, devPage: 'editor-window' })
  page = app.page
}
/**
 * Writes to the one path that the clip links to, so a later call changes what lies behind the
 * clip. At the default volume of 0 the film has a sound track, but a silent one.
 */
const record = (colour: string, seconds: number, volume = 0) =>
  ffmpeg(
    ...['-f', 'lavfi', '-i', `color=${colour}:s=320x180:r=30:d=${seconds}`],
    ...['-f', 'lavfi', '-i', `sine=d=${seconds},volume=${volume}`],
    ...['-pix_fmt', 'yuv420p', recording],
  )
const photograph = async (name: string) => {
  if (process.env.PICTURES)
    await page.screenshot({ path: join(process.env.PICTURES, `${name}.png`) as `${string}.png` })
}

/** A film of six seconds from a card that stays where it is. */
async function cut(film: string) {
  // This runs inside the page through page.evaluate, so it can use its argument and the page's
  // globals, but nothing from the scope of the test file.
  const path = localStorage.getItem('dev_editor_project')!
  const asset = await desktopApi!.assetAPI.import(path, film, 'link')
  if (!asset.success) throw new Error(asset.error)
  const shown = { mediaId: asset.uuid, start: 0, duration: 6, frameBlending: 'frame-mix' }
  const clip = { id: 'c1', type: 'video', title: 'Anna', ...shown }
  const tracks = [{ id: 't1', name: 'Main Track', type: 'video', clips: [clip] }]
  await desktopApi!.timelineAPI.save(path, { tracks, projectDuration: 6 } as never)
}

prepareTests(async () => {
  mkdirSync(join(folder, 'Karte/CLIP'), { recursive: true })
  mkdirSync(folders.projectsRoot, { recursive: true })
  record('blue', 6)
  await start()
  await page.waitForSelector('text/Noch keine Medien')
  await page.evaluate(cut, recording)
  await page.reload()
  await page.waitForSelector('[data-clip-id=c1]')
  // The timeline handed over in cut has no such key, so this waits until the app has added
  // something of its own to the file.
  await expect.poll(() => readFileSync(timelineFileIn(folder), 'utf8')).toContain('"looks"')
})

test('another card in the place of the one that was cut keeps the film back until somebody means it', async () => {
  await app.stop()
  // Three seconds can't fill the six of the clip, which is why taking this file makes one clip
  // shorter further down.
  record('orange', 3)
  // What takes its place shortly after is smaller: a larger one would be the same recording, going on.
  appendFileSync(recording, Buffer.alloc(100_000))
  await start()
  await page.waitForSelector('::-p-text(„C0003.MP4“ ist nicht mehr die Datei, mit der du geschnitten hast)')
  await page.waitForSelector('[data-clip-id=c1] ::-p-text(ANDERE DATEI)')
  await photograph('cards-told')

  const film = join(folder, 'Film.mp4')
  await pressKeys(page, 'Control+KeyE')
  await page.waitForSelector('[role=dialog] button:last-child:not([disabled])::-p-text(Exportieren)')
  app.chooseFiles([film])
  await click(page, '[role=dialog] button:last-child::-p-text(Exportieren)')
  await page.waitForSelector('[role=dialog] ::-p-text(ist nicht mehr die Datei, mit der geschnitten wurde)')
  await photograph('cards-export')
  // With throwIfNoEntry off, a missing file gives undefined instead of an error: the refused
  // export left nothing at the chosen path.
  expect(statSync(film, { throwIfNoEntry: false })).toBeUndefined()
  await page.keyboard.press('Escape')

  await click(page, button('Dateien prüfen'))
  await page.waitForSelector('[role=dialog] li::-p-text(andere Datei)')
  await photograph('cards-dialog')
  await click(page, '::-p-text(Neue Datei übernehmen (1))')
  await page.waitForSelector('::-p-text(1 Clip ist jetzt kürzer)')
  await page.waitForFunction(() => !document.body.textContent!.includes('ANDERE DATEI'))
  await photograph('cards-taken')
})

test('a film that is written anew while it is on the screen is seen and heard once somebody takes it', async () => {
  const colourOf = (kind: string) =>
    page.evaluate((kind) => {
      const picture = document.querySelector<HTMLVideoElement>(`[data-preview-container] ${kind}`)
      // A video without metadata has a videoWidth of 0, which ?? keeps, while a canvas has none
      // and falls back to its width. Null therefore means that there is no picture to read yet.
      if (!(picture?.videoWidth ?? picture?.width)) return null
      const context = new OffscreenCanvas(1, 1).getContext('2d')!
      context.drawImage(picture, 0, 0, 1, 1)
      // Red, green, blue and alpha each become 1 above 60 and 0 otherwise. Orange, about (255,
      // 165, 0, 255), gives 1101, and blue, about (0, 0, 255, 255), gives 0011.
      return [...context.getImageData(0, 0, 1, 1).data].map((part) => (part > 60 ? 1 : 0)).join('')
    }, kind)
  const colour = () => colourOf('video')
  const dragged = async (x: number) => {
    const { mouse } = page
    const ruler = (await (await page.waitForSelector('[data-testid=timeline-ruler]'))!.boundingBox())!
    await mouse.move(ruler.x + x, ruler.y + 10)
    await mouse.down()
    await mouse.move(ruler.x + x + 30, ruler.y + 10, { steps: 5 })
    // The colour is read before the button is released, so it is the picture shown during the drag
    // and not one from after it.
    await expect.poll(() => colourOf('canvas[data-scrub-picture]')).not.toBeNull()
    const seen = await colourOf('canvas[data-scrub-picture]')
    await mouse.up()
    return seen
  }
  const isHeard = () => page.evaluate(() => Boolean(globalThis.__audioLevels?.master))
  const play = async () => {
    await pressKeys(page, 'Home')
    await pressKeys(page, 'Space')
    await expect.poll(() => page.evaluate(() => globalThis.__audioLevels?.playing)).toBe(true)
  }
  await expect.poll(colour).toBe('1101')
  await expect.poll(() => dragged(10)).toBe('1101')
  await play()
  expect(await isHeard()).toBe(false)
  await pressKeys(page, 'Space')
  // What lies there is known as the file that is meant.
  const { size } = statSync(recording)
  // The size has to be stored before the next recording overwrites the file, or the app could take
  // that one for the file it knew.
  await expect
    .poll(() => JSON.parse(readFileSync(timelineFileIn(folder), 'utf8')).media[0].fileMark?.size)
    .toBe(size)
  // Blue and loud, where the film before was orange and silent: picture and sound can each tell
  // the new file from the old one.
  record('blue', 4, 4)
  // The app isn't restarted in this test, so a focus event is what prompts it to look at the file
  // again.
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await page.waitForSelector('[data-clip-id=c1] ::-p-text(ANDERE DATEI)')
  await click(page, '[data-media-id]', { button: 'right' })
  await click(page, '[role=menu] ::-p-text(Neue Datei übernehmen)')
  await expect.poll(colour).toBe('0011')
  // It lies over the video, mixed of two pictures.
  await expect.poll(() => colourOf('canvas:not([data-scrub-picture])')).toBe('0011')
  await expect.poll(() => dragged(20)).toBe('0011')
  await play()
  await expect.poll(isHeard).toBe(true)
})
