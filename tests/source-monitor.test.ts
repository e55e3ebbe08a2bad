/*
 * Drives the source monitor of the running app with real keys and mouse: marking a range, putting
 * it on the timeline, playing, closing and opening again. One app and one project serve all tests,
 * and each goes on from what the one before left behind, such as marks, clips, playhead and the
 * source's position. They therefore have to run in this order. Results are read from the page
 * itself, as timecodes, widths of clips and states of media elements.
 */
import { join } from 'node:path'
import type { KeyInput, Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import {
  click,
  ffmpeg,
  foldersIn,
  importFilm,
  makeFilm,
  prepareChain,
  pressKeys,
  testFolder,
} from './helpers'

const folder = testFolder('source')
const film = join(folder, 'Strand.mp4')
let app: RunningApp
let page: Page

prepareChain(async () => {
  makeFilm(film, 10, { hasSound: true })
  app = await startApp({ ...foldersIn(folder), isSeen: true })
  page = app.page
  await app.signIn()
  await click(page, '[title="Leeres Projekt anlegen"]')
  // Typed keys go to whatever has the focus, so the field must have it first.
  await page.waitForSelector('[role=dialog] input:focus')
  await page.keyboard.type('Quelle')
  await page.keyboard.press('Enter')
  const card = await importFilm(app, film)
  await card.click({ count: 2 })
  // The monitor's keys work only while it has the focus, so this wait ends the preparation.
  await page.waitForSelector('[aria-label=Quellmonitor]:focus')
})

const timecode = (of: string) => page.$eval(`[data-testid=${of}]`, (element) => element.textContent)
const press = async (key: KeyInput, times = 1) => {
  for (let count = 0; count < times; count++) await page.keyboard.press(key)
}
/** How long the timeline draws the picture clips. */
const clips = () =>
  page.$$eval('[data-track-type=video] [data-clip-id]', (elements) =>
    elements.map((element) => element.getBoundingClientRect().width),
  )

test('marks at 2 and 5 s and one key put three seconds at the playhead', async () => {
  expect(await clips()).toEqual([])
  // One press is one picture: 60 make 2 s, and 90 more lead to 5 s.
  await press('ArrowRight', 60)
  await press('KeyI')
  await press('ArrowRight', 90)
  await press('KeyO')
  expect(await timecode('source-timecode')).toBe('00:00:05:00')
  expect(await timecode('source-range')).toBe('00:00:03:00')
  // A typed time goes there, and the keys after it stay with the monitor.
  await page.click('[data-testid=source-timecode]', { count: 2 })
  await page.keyboard.type('0:04')
  await press('Enter')
  await expect.poll(() => timecode('source-timecode')).toBe('00:00:04:00')
  // Had the focus stayed in the time field, these keys would move its cursor and the time would
  // remain at 4 s.
  await press('ArrowRight', 30)
  expect(await timecode('source-timecode')).toBe('00:00:05:00')
  await press(',')
  await expect.poll(clips).toHaveLength(1)
  // The playhead has moved on by the length of the range, to where the next piece would go.
  expect(await timecode('monitor-timecode')).toBe('00:00:03:00')
})

test('a source that plays on while its time is open for typing is not sent back there', async () => {
  const time = () => page.$eval('[aria-label=Quellmonitor] video', (video) => video.currentTime)
  await page.focus('[aria-label=Quellmonitor]')
  await press('Space')
  await page.click('[data-testid=source-timecode]', { count: 2 })
  const opened = await time()
  await expect.poll(time).toBeGreaterThan(opened + 1)
  // Nothing was typed, so Enter must not apply the time that the field showed when it opened.
  await press('Enter')
  expect(await time()).toBeGreaterThan(opened + 1)
  // Stops the source. The typed 5 s then give it a fixed place, which the next test expects to
  // find again.
  await press('Space')
  await page.click('[data-testid=source-timecode]', { count: 2 })
  await page.keyboard.type('0:05')
  await press('Enter')
  await expect.poll(() => timecode('source-timecode')).toBe('00:00:05:00')
})

test('the picture drags the same range, and a source opened again is where it was left', async () => {
  const source = (await (await page.$('[aria-label=Quellmonitor] video'))!.boundingBox())!
  const lane = (await (await page.$('[data-track-type=video]'))!.boundingBox())!
  await page.mouse.move(source.x + 100, source.y + 100)
  await page.mouse.down()
  // Moving in steps gives the page a series of mouse events, as a hand does when it drags.
  await page.mouse.move(lane.x + 700, lane.y + 20, { steps: 20 })
  await page.mouse.up()
  await expect.poll(clips).toHaveLength(2)
  const [first, second] = await clips()
  // Equal widths mean equal lengths, so the drag took the marked three seconds and not the whole
  // film.
  expect(second).toBeCloseTo(first!, 0)

  // Opened once more, it has the keys again.
  await page.click('[data-media-id] button', { count: 2 })
  await page.waitForSelector('[aria-label=Quellmonitor]:focus')
  await pressKeys(page, 'Control+KeyW')
  await page.waitForSelector('[aria-label=Quellmonitor]', { hidden: true })
  await page.click('[data-media-id] button', { count: 2 })
  await page.waitForSelector('[aria-label=Quellmonitor]:focus')
  expect(await timecode('source-timecode')).toBe('00:00:05:00')
  // Opening a source by double click must not put it on the timeline.
  expect(await clips()).toHaveLength(2)

  await page.click('[aria-label^=Überschreiben]')
  // Overwriting from 3 s on reaches 6 s. The number of clips stays at two, as the new piece takes
  // the place of the dragged one, while inserting afterwards adds a third.
  await expect.poll(() => timecode('monitor-timecode')).toBe('00:00:06:00')
  expect(await clips()).toHaveLength(2)
  await page.click('[aria-label^=Einfügen]')
  await expect.poll(clips).toHaveLength(3)
  // On to the next one, also behind what was the film's end.
  await expect.poll(() => timecode('monitor-timecode')).toBe('00:00:09:00')
})

test('a film whose sound pages cannot play is heard all the same', async () => {
  const recording = join(folder, 'Kamera.mp4')
  // The picture is copied as it is and only the sound becomes AC-3.
  ffmpeg('-i', film, '-c:v', 'copy', '-c:a', 'ac3', recording)
  // The choice is set before the keys that ask for files.
  app.chooseFiles([recording])
  await pressKeys(page, 'Control+KeyI')
  const card = await page.waitForSelector('[aria-label="Kamera.mp4 zur Timeline hinzufügen"]')
  await card!.click({ count: 2 })
  await page.waitForSelector('[aria-label=Quellmonitor] audio')
  await page.focus('[aria-label=Quellmonitor]')
  await press('Space')
  const apart = () =>
    page.$eval('[aria-label=Quellmonitor]', (monitor) => {
      const [sound, picture] = ['audio', 'video'].map(
        (kind) => monitor.querySelector<HTMLMediaElement>(kind)!.currentTime,
      )
      // Until the sound has really started there is no number, and the poll goes on. Otherwise two
      // elements still standing at 0 would pass as being together.
      return sound! > 0.2 ? Math.abs(sound! - picture!) : null
    })
  await expect.poll(apart).toBeLessThan(0.1)

  // Of film and source, the one that was started last is heard.
  const isPaused = () => page.$eval('[aria-label=Quellmonitor] video', (video) => video.paused)
  await click(page, '[aria-label=Wiedergabe] [title^=Play]')
  await expect.poll(isPaused).toBe(true)
  await page.focus('[aria-label=Quellmonitor]')
  await press('Space')
  // The film's button offers Play again, so starting the source has stopped the film.
  await page.waitForSelector('[aria-label=Wiedergabe] [title^=Play]')
  expect(await isPaused()).toBe(false)
})

test('the buttons beneath a source are whole in windows of any width', async () => {
  const room = () =>
    page.$eval('[aria-label=Quellmonitor]', (monitor) => {
      const last = monitor.querySelector('[aria-label^=Überschreiben]')!
      // Above zero, the last button ends inside the monitor. At zero or below, it touches the edge
      // or is cut off.
      return monitor.getBoundingClientRect().right - last.getBoundingClientRect().right
    })
  for (let width = 1300; width <= 1700; width += 20) {
    await page.setViewport({ width, height: 900 })
    // The width is the message, so a failure tells at which one it happened.
    expect(await room(), `${width}`).toBeGreaterThan(0)
  }
})

test('beside source and film, the scopes of a narrow window leave the right panel free', async () => {
  await page.setViewport({ width: 1366, height: 768 })
  await click(page, '[title^="Scopes einblenden"]')
  const scope = (await page.waitForSelector('[aria-label=Scopes] canvas'))!
  const { y } = (await scope.boundingBox())!
  // Asks which element lies on top just inside the panel's left edge, at the height of the scopes.
  // If they reached over the panel, the answer would be one of theirs.
  const isFree = (panel: Element, y: number) =>
    panel.contains(document.elementFromPoint(panel.getBoundingClientRect().left + 9, y))
  expect(await page.$eval('[aria-label="Breite des rechten Panels"] + aside', isFree, y + 9)).toBe(true)
})

test('who leaves the project beside an open source finds it at the same picture', async () => {
  const openStrand = async () => {
    // Chosen by name, since the project has a second film by now.
    await page.click('[aria-label="Strand.mp4 zur Timeline hinzufügen"]', { count: 2 })
    await page.waitForSelector('[aria-label=Quellmonitor]:focus')
  }
  await openStrand()
  await press('Home')
  // One second is another place than the 5 s of before, so an older remembered position can't pass
  // for this one.
  await press('ArrowRight', 30)
  await click(page, '[title="Zurück zum Dashboard"]')
  await click(page, '[data-project]')
  await page.waitForSelector('[data-clip-id]')
  await openStrand()
  expect(await timecode('source-timecode')).toBe('00:00:01:00')
})
