/*
 * Drives the export queue through the editor window: presets added in the dialog, exports sent
 * with a shortcut, and a window closed during a render. One application and one page serve all the
 * tests, so their order counts: the first empties the timeline, the later ones click a medium to
 * get a picture again, and the last ends the application. Progress is read from the queue itself
 * through `queueNow`, with `until` polling it. Finished films go to the project's `Renders`
 * folder, so the test folder holds nothing but the source.
 */
import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, ffprobe, importFilm, makeFilm, pressKeys, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('queue')
const source = join(folder, 'Strand.mp4')
let app: RunningApp
let page: Page
let renders: string

beforeAll(async () => {
  makeFilm(source, 2, { size: '640x360', hasSound: true })
  app = await startApp({ devPage: 'editor-window' })
  page = app.page
  renders = join(app.projectsRoot, 'Testfilm/Renders')
  await page.setViewport({ width: 1366, height: 768 })
  await (await importFilm(app, source)).click()
  await page.waitForSelector('[data-preview-container] video')
})
// If the setup fails before the application stands, `app` is still undefined and there is nothing
// to stop.
afterAll(() => app?.stop())

const inDialog = (text: string) => page.locator(`[role=dialog] ::-p-text(${text})`).setTimeout(PATIENCE)
/** Answers what was looked for, as soon as it is there. */
async function until<T>(look: () => T | Promise<T>): Promise<NonNullable<T>> {
  // Looks every 200 milliseconds for up to five times PATIENCE. Any falsy answer, also 0 or an
  // empty text, counts as not there yet, while an error thrown by `look` ends the waiting at once.
  const end = Date.now() + PATIENCE * 5
  for (;;) {
    const found = await look()
    if (found) return found
    if (Date.now() > end) throw new Error(`It never came: ${look}`)
    await new Promise((resolve) => setTimeout(resolve, 200))
  }
}

const addPreset = async (label: string) => {
  await click(page, '[role=dialog] [aria-label="Preset"]')
  await page.locator(`::-p-text(${label})`).click()
  await inDialog('+ Add').click()
}
/**
 * Gives one entry for each stream. Sound has no width or height, so its entry is the codec's name
 * alone.
 */
const streamsOf = (path: string) => ffprobe(path, 'stream=codec_name,width,height').split('\n')

const queueNow = () => page.evaluate(() => desktopApi!.exportAPI.getQueue())

test('three exports are made one after another while the project changes', async () => {
  await click(page, 'button[title="Einstellungen"]')
  await page.locator('::-p-text(Render Queue)').click()
  await inDialog('Keine Aufträge').wait()
  // The order matters: the streams are compared below in the order of the queue.
  for (const preset of ['MP4 720p', 'WebM 1080p', 'GIF 360p']) await addPreset(preset)
  await inDialog('Import result to project').click()
  await inDialog('Start Render').click()
  await inDialog('Rendering: MP4').wait()
  await inDialog('Abbrechen').click()

  // Everything is deleted from the timeline while the first job is still being made and the others
  // wait.
  await pressKeys(page, 'Control+KeyA')
  await pressKeys(page, 'Delete')
  await page.waitForSelector('button[title="Exporte im Hintergrund: anzeigen"]')
  await until(async () => {
    const jobs = await queueNow()
    // Thrown from within `until`, a failure here ends the test immediately, so two jobs seen
    // processing in the same look are enough to fail it.
    expect(jobs.filter(({ status }) => status === 'processing').length).toBeLessThanOrEqual(1)
    return jobs.length === 3 && jobs.every(({ status }) => status === 'complete')
  })
  await page.waitForFunction(() => document.querySelectorAll('[data-media-id]').length >= 3)
  const films = (await queueNow()).map(({ outputPath }) => outputPath)
  // The folder must hold exactly the films of the queue, so a forgotten temporary file would fail
  // this too. Both sides are sorted because the queue has its own order.
  expect(readdirSync(renders).sort()).toEqual(films.map((film) => basename(film)).sort())
  expect(films.map(streamsOf)).toEqual([['h264,1280,720', 'aac'], ['vp9,1920,1080', 'opus'], ['gif,640,360']])
})

test('an export whose folder can’t be made says so, and the next one is made', async () => {
  await click(page, '[data-media-id] button')
  await page.waitForSelector('[data-preview-container] video')
  const enqueue = async (path: string) => {
    await pressKeys(page, 'Control+KeyE')
    app.chooseFiles([path])
    await inDialog('Zur Warteschlange').click()
    // The next shortcut must not meet a dialog that is still open.
    await page.waitForFunction(() => !document.querySelector('[role=dialog]'))
  }
  // `/proc` belongs to the kernel, and nobody can make a folder in it, not even root.
  await enqueue('/proc/nirgends/Film.mp4')
  await page.locator('::-p-text(Den Ordner „/proc/nirgends“ gibt es nicht)').setTimeout(PATIENCE).wait()
  // The message stays until somebody closes it, and leaves the dialog's buttons free.
  const next = join(renders, 'Danach.mp4')
  await enqueue(next)
  // The queue may still list earlier jobs, so the finished one is recognised by its path.
  await until(async () =>
    (await queueNow()).some(({ outputPath, status }) => outputPath === next && status === 'complete'),
  )
})

test('closing the window during an export asks first, and nothing half-written stays', async () => {
  await click(page, '[data-media-id] button')
  await page.waitForSelector('[data-preview-container] video')
  await pressKeys(page, 'Control+KeyE')
  const film = join(folder, 'Halb.mp4')
  app.chooseFiles([film])
  await inDialog('Zur Warteschlange').click()
  await page.waitForFunction(() => !document.querySelector('[role=dialog]'))
  await until(async () =>
    (await queueNow()).some(({ percent, status }) => status === 'processing' && percent > 1),
  )

  // Not awaited, because the window can't go before the test has answered the question below.
  void page.close({ runBeforeUnload: true })
  const question = await until(() => page.frames().find((frame) => frame.url().includes('dialog.html')))
  const text = await question.waitForSelector('::-p-text(Halb.mp4)')
  expect(await text!.evaluate((element) => element.textContent)).toContain('wird gerade exportiert')
  // The listener has to stand before the click, or a quick exit would be missed. Code 0 means the
  // process ended by itself; a signal would give null.
  const ended = new Promise((resolve) => app.host.once('exit', resolve))
  await (await question.waitForSelector('button::-p-text(Schließen)'))!.click()
  expect(await ended).toBe(0)
  expect(readdirSync(folder)).toEqual(['Strand.mp4'])
})
