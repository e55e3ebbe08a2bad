/*
 * Opens the film on a second screen beside the editor and follows it there through playing,
 * pausing, seeking, faster play, a hidden clip, an undo and a changed file. Each step is done in
 * the first window and looked for in the second, mostly by polling, as the second follows with a
 * delay. The steps build on one another: the clip that is laid in the setup is the one that plays,
 * is hidden and comes back.
 */
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { importFilm, makeFilm, prepareTests, pressKeys, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('second-screen')
let app: RunningApp
let page: Page

prepareTests(async () => {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 20)
  // Two screens side by side: the second begins at x = 1920 and measures 1280 × 720, the numbers
  // that its window has to report below.
  app = await startApp({
    devPage: 'editor-window',
    env: { ZRQ_SCREENS: '{1920x1080}{1920,0 1280x720}' },
  })
  page = app.page
  await (await importFilm(app, film)).click()
  await page.waitForSelector('[data-preview-container] video')
})

/**
 * Opens the second screen and, pressed again, closes it. Both modifiers have to be down when F is
 * pressed.
 */
const toggle = () =>
  page.keyboard.down('Control').then(async () => {
    await page.keyboard.down('Alt')
    await page.keyboard.press('f')
    await page.keyboard.up('Alt')
    await page.keyboard.up('Control')
  })

/** Where the playing film stands in a window, by its own clock. */
const filmTime = (window: Page) =>
  window.$eval('[data-preview-container] video', (video) => ({
    time: (video as HTMLVideoElement).currentTime,
    at: performance.timeOrigin + performance.now(),
    isSilent: (video as HTMLVideoElement).muted,
  }))

test('the second screen plays what the first one plays, in step and silently', async () => {
  await toggle()
  const target = await app.browser.waitForTarget((one) => one.url().includes('second-screen'), {
    timeout: PATIENCE,
  })
  const screen = (await target.page())!
  await screen.waitForSelector('[data-preview-container] video')
  // The window may appear first and move to its screen later, so place and size are polled.
  await expect
    .poll(() => screen.evaluate(() => [screenX, innerWidth, innerHeight]), { timeout: PATIENCE })
    .toEqual([1920, 1280, 720])
  // The audience's window has no access to the desktop functions.
  expect(await screen.evaluate(() => 'desktopApi' in globalThis)).toBe(false)

  await page.locator('button[title="Play (Leertaste)"]').click()
  await expect.poll(async () => (await filmTime(screen)).time, { timeout: PATIENCE }).toBeGreaterThan(2)
  await expect
    .poll(
      async () => {
        // The windows are read one after the other, so the film has moved on in between. That time
        // is taken off: 2.00 s here and 2.03 s there, read 30 ms later, give 0. `timeOrigin` is
        // added because `performance.now()` counts from the start of its own page.
        const [here, there] = [await filmTime(page), await filmTime(screen)]
        return Math.abs(there.time - here.time - (there.at - here.at) / 1000)
      },
      { timeout: PATIENCE },
    )
    .toBeLessThan(0.1)
  expect((await filmTime(screen)).isSilent).toBe(true)

  await page.locator('button[title^="Pause"]').click()
  // The film is paused by now, so this shows that a jump reaches the second screen without
  // playing.
  await page.keyboard.press('Home')
  await expect.poll(async () => (await filmTime(screen)).time, { timeout: PATIENCE }).toBeLessThan(0.1)

  // An audience sees the film alone, without its edge and how fast it is shown.
  const edgeIn = (window: Page) =>
    window.$eval('[data-preview-container]', (picture) => getComputedStyle(picture).boxShadow)
  expect(await edgeIn(page)).not.toBe('none')
  expect(await edgeIn(screen)).toBe('none')
  // Pressed twice, L speeds the film up; the rate has to arrive there, but not the sign that tells
  // of it.
  for (let i = 0; i < 2; i++) await page.keyboard.press('l')
  const rateThere = () =>
    screen.$eval('[data-preview-container] video', (video) => (video as HTMLVideoElement).playbackRate)
  // On a busy machine it is always a little behind or before, and catches up.
  await expect.poll(rateThere, { timeout: PATIENCE }).toBeGreaterThan(1.5)
  expect(await screen.evaluate(() => document.body.textContent)).not.toContain('2x')
  await page.keyboard.press('k')
  // The preview has elements with a clip id, too; the selector leaves them out and finds the clip
  // on the timeline.
  await page.locator('[data-clip-id]:not([data-preview-container] *)').click({ button: 'right' })
  await page.locator('text/Guide Layer').click()
  // A guide layer is gone for the audience but stays in the editor, so both windows are looked at.
  await screen.waitForFunction(() => !document.querySelector('[data-preview-container] video'))
  await page.waitForSelector('[data-preview-container] video')
  await pressKeys(page, 'Control+KeyZ')
  await screen.waitForSelector('[data-preview-container] video')

  // A new version of the film has taken the place of its file.
  await page.$eval('[data-preview-container] video', (video) => {
    // The address of the video holds the path of its file in encoded form, while `noteChange` is
    // given the plain path.
    const path = decodeURIComponent((video as HTMLVideoElement).src.replace('local-media://', ''))
    globalThis.zerquillWindow!.noteChange(path)
  })
  // The change is told to the first window alone. A resource ending in `?v=1` among those of the
  // second proves that it has loaded the file again.
  const loadsAnew = () =>
    screen.evaluate(() => performance.getEntriesByType('resource').some(({ name }) => name.endsWith('?v=1')))
  await expect.poll(loadsAnew, { timeout: PATIENCE }).toBe(true)
  await toggle()
  await expect
    .poll(() => app.browser.targets().some((one) => one.url().includes('second-screen')))
    .toBe(false)
})
