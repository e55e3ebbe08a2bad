/*
 * Checks that a stretch of the timeline is kept as pictures, plays from them and is marked as
 * outdated when something in it changes. The bars on the ruler tell the state of the stretch, and
 * a canvas shows the kept pictures while it is visible. The first test leaves its stretch behind
 * in the shared app, and the second interrupts the taking of pictures, once by a step of the
 * playhead and once by Escape.
 */
import { expect, test } from 'vitest'
import type { RunningApp } from './app'
import { click, prepareTests, pressKeys, startWithFilm, testFolder } from './helpers'

const folder = testFolder('ram-preview')
let app: RunningApp

prepareTests(async () => {
  app = await startWithFilm(folder)
})

/**
 * The titles hold state and range in one text, as in cached: 0.0s - 0.4s, so one comparison checks
 * both and also that there is no further bar.
 */
const bars = () =>
  app.page.$$eval('[data-testid=timeline-ruler] [title*="s - "]', (found) =>
    found.map((bar) => bar.getAttribute('title')),
  )

/** How far the kept picture that was shown last is from what the preview itself shows, of 255 on average. */
const differenceToPreview = () =>
  app.page.evaluate(async () => {
    const kept = document.querySelector<HTMLCanvasElement>('[data-testid=ram-preview]')!
    const box = kept.parentElement!.getBoundingClientRect()
    const shot = await desktopApi!.displayAPI.captureWindow()
    if (!shot.success) throw new Error(shot.error)
    const window = await createImageBitmap(new Blob([shot.data as Uint8Array<ArrayBuffer>]))
    const context = new OffscreenCanvas(kept.width, kept.height).getContext('2d')!
    const codesOf = (picture: CanvasImageSource, x = 0, y = 0) => {
      // Drawn without scaling and moved by the place of the preview in the window, so that equal
      // positions in both pictures can be compared.
      context.drawImage(picture, -x, -y)
      // Above the buttons that lie on the preview.
      return context.getImageData(0, 0, kept.width, kept.height / 2).data
    }
    const [ours, theirs] = [codesOf(kept), codesOf(window, Math.round(box.x), Math.round(box.y))]
    // Averages over every code of every pixel, so small differences in colour stay small while
    // another frame stands out.
    return ours.reduce((sum, code, i) => sum + Math.abs(code - theirs[i]!), 0) / ours.length
  })

const chooseRamPreview = async () => {
  await click(app.page, 'button[title^="More tools"]')
  await click(app.page, '[role^=menuitem]::-p-text(RAM Preview)')
}

test('a stretch is kept as pictures and plays from them until something in it changes', async () => {
  const { page } = app
  await page.keyboard.press('Home')
  // Twelve steps of a thirtieth of a second end at 0.4 s, which is the end in the bar's title.
  for (let frame = 0; frame < 12; frame++) await page.keyboard.press('ArrowRight')
  await page.keyboard.press('KeyO')
  await chooseRamPreview()
  await expect.poll(bars).toEqual(['cached: 0.0s - 0.4s'])
  // Ready: the playhead is back where the stretch begins.
  await page.waitForFunction(
    () => document.querySelector('[data-testid=monitor-timecode]')?.textContent === '00:00:00:00',
  )

  await page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('[data-testid=ram-preview]')!
    // The canvas may be visible only briefly, between two looks from outside. The mark stays on it
    // after it is hidden again. This has to be in place before playing starts.
    new MutationObserver(() => {
      if (!canvas.hidden) canvas.dataset.seen = 'true'
    }).observe(canvas, { attributeFilter: ['hidden'] })
  })
  await page.keyboard.press('Space')
  await page.waitForSelector('[data-testid=ram-preview][data-seen]')
  await page.keyboard.press('KeyK')
  await page.waitForSelector('[data-testid=ram-preview]', { hidden: true })
  // A busy machine may have stopped behind the stretch, whose last picture is still the one to look at.
  const stopped = await page.$eval('[data-testid=monitor-timecode]', (code) => code.textContent)
  // Timecodes have fixed widths with leading zeros, so comparing them as text also orders them in
  // time. The stretch has frames 0 to 11, which makes 11 its last.
  if (stopped! > '00:00:00:11') {
    await page.keyboard.press('Home')
    for (let frame = 0; frame < 11; frame++) await page.keyboard.press('ArrowRight')
  }
  // Polled, since the preview may need a moment to draw the frame where the playhead stopped.
  await expect.poll(differenceToPreview).toBeLessThan(8)

  await page.click('[data-clip-id]')
  await pressKeys(page, 'Delete')
  // The pictures are marked and not thrown away, which is why undo makes them valid again without
  // taking new ones.
  await expect.poll(bars).toEqual(['outdated: 0.0s - 0.4s'])
  await pressKeys(page, 'Control+KeyZ')
  await expect.poll(bars).toEqual(['cached: 0.0s - 0.4s'])

  await click(page, '[title="Einstellungen"]')
  await click(page, '[role^=menuitem]::-p-text(Compositions verwalten)')
  await page.locator('[placeholder="Neue Komposition…"]').fill('Abspann')
  await page.keyboard.press('Enter')
  await click(page, '[role=dialog] li button::-p-text(Abspann)')
  // The bars belong to a composition: the new one has none, and those of the main one are there
  // again after going back.
  await expect.poll(bars).toEqual([])
  await click(page, '[title="Composition wechseln"]')
  await click(page, '[role^=menuitem]::-p-text(Main Composition)')
  await expect.poll(bars).toEqual(['cached: 0.0s - 0.4s'])
})

test('who goes on working while pictures are still taken does so where they were', async () => {
  const { page } = app
  await pressKeys(page, 'Control+Shift+KeyX')
  await page.keyboard.press('Home')
  for (let frame = 0; frame < 3; frame++) await page.keyboard.press('ArrowRight')
  await chooseRamPreview()
  // The key below is meant to interrupt, so the taking of pictures has to have begun.
  await page.waitForSelector('[data-testid=timeline-ruler] [title^="rendering"]')
  await page.keyboard.press('ArrowRight')
  // Nothing is taken any more.
  await page.waitForSelector('[data-testid=timeline-ruler] [title^="rendering"]', { hidden: true })
  const timecode = () => page.$eval('[data-testid=monitor-timecode]', (code) => code.textContent)
  // The playhead stood at frame 3 and the key moved it by one. The step has to count from there,
  // not from wherever the pictures were being taken.
  expect(await timecode()).toBe('00:00:00:04')
  await chooseRamPreview()
  await page.waitForSelector('[data-testid=timeline-ruler] [title^="rendering"]')
  // Escape moves nothing itself, so the playhead has to come back to frame 4, where it stood
  // before this round.
  await page.keyboard.press('Escape')
  await page.waitForSelector('[data-testid=timeline-ruler] [title^="rendering"]', { hidden: true })
  await expect.poll(timecode).toBe('00:00:00:04')
})
