/*
 * Drives the viewing aids of the program monitor through its real menus, mouse and keys: the drawn
 * region, the snapshot comparison and the guide line. The tests share one app with one film, so
 * each builds on the state the one before it left. Menu entries are reached through choose, places
 * on the picture through onPicture, and results are read from the page's elements or from a
 * screenshot.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { RunningApp } from './app'
import { click, ffmpeg, onPicture, prepareTests, pressKeys, startWithFilm, testFolder } from './helpers'

const folder = testFolder('viewing-aids')
let app: RunningApp
prepareTests(async () => {
  app = await startWithFilm(folder)
})

/**
 * The menu button is found by its aria-label and the entry by its visible text, so both arguments
 * must match the German interface word for word.
 */
const choose = async (menu: string, entry: string) => {
  await click(app.page, `button[aria-label="${menu}"]`)
  await click(app.page, `[role^=menuitem]::-p-text(${entry})`)
}

test('a region is drawn on the picture, unless Escape ends that, and everything outside of it is dimmed', async () => {
  const { page } = app
  await choose('Zoomstufe des Programmmonitors', 'Bereich eingrenzen')
  await page.waitForSelector('[data-testid=region-drawing]')
  await page.keyboard.press('Escape')
  // Waiting until the drawing layer is gone matters: otherwise the second wait below could be met
  // by the layer that Escape was meant to end.
  await page.waitForSelector('[data-testid=region-drawing]', { hidden: true })
  await choose('Zoomstufe des Programmmonitors', 'Bereich eingrenzen')
  await page.waitForSelector('[data-testid=region-drawing]')
  // The drag runs from the lower right to the upper left, so start and end have to be put in
  // order. From (75, 75) to (25, 50) the region starts at 25/50 and measures 50 by 25.
  await page.mouse.move(...(await onPicture(page, 75, 75)))
  await page.mouse.down()
  await page.mouse.move(...(await onPicture(page, 25, 50)), { steps: 3 })
  await page.mouse.up()
  const region = await page.waitForSelector('[data-testid=region] > div')
  const places = await region!.evaluate(({ style }) =>
    [style.left, style.top, style.width, style.height].map((text) => Math.round(Number.parseFloat(text))),
  )
  expect(places).toEqual([25, 50, 50, 25])
  await choose('Zoomstufe des Programmmonitors', 'Bereich aufheben')
  await page.waitForSelector('[data-testid=region]', { hidden: true })
})

test('a line is no region, which would dim the whole picture', async () => {
  const { page } = app
  await choose('Zoomstufe des Programmmonitors', 'Bereich eingrenzen')
  await page.waitForSelector('[data-testid=region-drawing]')
  // Both ends lie at height 50, so the drag spans half the width but has no height.
  await page.mouse.move(...(await onPicture(page, 25, 50)))
  await page.mouse.down()
  await page.mouse.move(...(await onPicture(page, 75, 50)), { steps: 3 })
  await page.mouse.up()
  // The release has been dealt with once the drawing layer is gone; only then does the absence of
  // a region say anything. It also relies on the test before having lifted its own region.
  await page.waitForSelector('[data-testid=region-drawing]', { hidden: true })
  expect(await page.$('[data-testid=region]')).toBeNull()
})

test('a snapshot shows what changed since it was taken, and nothing else', async () => {
  const { page } = app
  await choose('Vergleichsansicht', 'Snapshot aufnehmen')
  await page.waitForSelector('text/Snapshot 1 aufgenommen')
  await choose('Vergleichsansicht', 'Snapshot 1')
  await click(page, '[role^=menuitem]::-p-text(Differenz)')
  await page.keyboard.press('Escape')
  await page.waitForSelector('[data-testid=snapshot] img')
  const path = join(folder, 'Differenz.png')
  // Takes the brightest grey in the middle half of the preview, one byte per pixel. The Set leaves
  // at most 256 values, since spreading every pixel into Math.max could exceed the number of
  // arguments a call may have.
  const greatestDifference = async () => {
    await (await page.$('[data-preview-container]'))!.screenshot({ path: path as `${string}.png` })
    return Math.max(
      ...new Set(ffmpeg('-i', path, '-vf', 'crop=iw/2:ih/2,format=gray', '-f', 'rawvideo', '-')),
    )
  }
  await expect.poll(greatestDifference).toBeLessThan(16)
  for (let frame = 0; frame < 20; frame++) await page.keyboard.press('ArrowRight')
  await expect.poll(greatestDifference).toBeGreaterThan(100)
})

test('a guide line moves with the hand, unless Escape takes that back, and a mere press leaves what can be done anew', async () => {
  const { page } = app
  const place = () => page.$eval('[data-guide]', (line) => Number(line.getAttribute('y1')))
  // Presses, moves and releases at one fifth of the picture's width. What is passed as before runs
  // while the button is still down, and equal heights give a press without any move.
  const pull = async (from: number, to: number, before = async () => {}) => {
    await page.mouse.move(...(await onPicture(page, 20, from)))
    await page.mouse.down()
    if (to !== from) await page.mouse.move(...(await onPicture(page, 20, to)), { steps: 3 })
    await before()
    await page.mouse.up()
  }
  await choose('Einzelne Overlays wählen', 'Waagerechte Hilfslinie')
  await page.waitForSelector('[data-guide]')
  const middle = await place()
  await pull(50, 75)
  // From height 50 to 75 is one and a half times the way from the top, so a y1 of 540 would become
  // about 810. The precision of -1 allows a deviation of less than 5.
  await expect.poll(place).toBeCloseTo(1.5 * middle, -1)
  const moved = await place()
  await pull(75, 25, () => page.keyboard.press('Escape'))
  await expect.poll(place).toBe(moved)
  // A single undo leads straight back to the middle, which shows that the pull ended by Escape
  // left no step of its own in the history.
  await pressKeys(page, 'Control+KeyZ')
  await expect.poll(place).toBe(middle)
  await pull(50, 50)
  // Had the mere press counted as a change, it would have discarded what can be redone, and the
  // line would stay in the middle.
  await pressKeys(page, 'Control+Shift+KeyZ')
  await expect.poll(place).toBe(moved)
})
