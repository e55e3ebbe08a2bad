/*
 * Drives the whole editor window through a day's work: import, play, type times, zoom, undo, save,
 * and open again after a stop or a kill. The tests form a chain over one project on disk, so the
 * order matters, and each takes over the app and the files that the one before has left. Opening
 * replaces both the app and the page in the shared variables, and the helpers read from whichever
 * page is current. Some tests write the timeline or the lock file themselves while the app is
 * stopped or looking on, and then watch how the app deals with it.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import {
  foldersIn,
  importFilm,
  makeFilm,
  prepareChain,
  pressKeys,
  saveProject,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('editor')
const folders = foldersIn(folder)
const clip = join(folder, 'Strand.mp4')
const timelineFile = timelineFileIn(folder)
let app: RunningApp
let page: Page

/**
 * The page has to be replaced along with the app, since the helpers below would otherwise ask a
 * closed one.
 */
const open = async () => {
  app = await startApp({ devPage: 'editor-window', ...folders })
  page = app.page
}
const savedTimeline = () => JSON.parse(readFileSync(timelineFile, 'utf8'))
const textOf = (selector: string) => page.$eval(selector, (element) => element.textContent ?? '')
/**
 * Turns a timecode into seconds at 30 frames each: 00:00:01:15 is 1 + 15/30 = 1.5. The hours are
 * left out, as these films are short.
 */
const secondsOf = (timecode: string) => {
  const [, m, s, f] = timecode.split(':').map(Number)
  return m! * 60 + s! + f! / 30
}
const seconds = async () => secondsOf(await textOf('[data-testid=monitor-timecode]'))
/** Notes from now on where the line over the timeline is, and what both clocks say right after it has moved. */
const watchClocks = () =>
  page.evaluateHandle(() => {
    const line = document.querySelector<HTMLElement>('.timeline-playhead')!
    const clocks = ['[data-testid=monitor-timecode]', 'button[title^="Timecode"]']
    // The line's position is read from its transform, whose e is the shift to the right in pixels.
    const note = () => ({
      x: new DOMMatrix(line.style.transform).e,
      codes: clocks.map((clock) => document.querySelector(clock)!.textContent!),
    })
    const notes = [note()]
    // The observer is called right after the style has changed, before the next picture. The
    // clocks are thus noted in the same moment as the line, and the first note is from before any
    // movement.
    new MutationObserver(() => notes.push(note())).observe(line, { attributeFilter: ['style'] })
    return notes
  })
const sidebarWidth = () => page.$eval('aside', (element) => element.getBoundingClientRect().width)

prepareChain(async () => {
  makeFilm(clip, 10)
  await open()
})

test('a picked film is one click away from the timeline, and the keys play it', async () => {
  const card = await importFilm(app, clip)
  expect(await textOf('[data-media-id]')).toContain('0:10')
  await card.click()
  // The number behind the × counts how often the medium is used in the timeline.
  await page.waitForSelector('text/×1')

  const watched = await watchClocks()
  await page.keyboard.press('Space')
  await vi.waitFor(async () => expect(await seconds()).toBeGreaterThan(0.3))
  await page.keyboard.press('KeyK')
  let stopped = -1
  // The clock may show the last step of it a moment later.
  await vi.waitFor(async () => {
    // Asks until two readings in a row are the same. It starts at -1, which no clock shows, so one
    // reading is never enough.
    const before = stopped
    stopped = await seconds()
    expect(stopped).toBe(before)
  })
  // However late a busy machine renders, the clocks say where the line is.
  const notes = await watched.jsonValue()
  const [start, end] = [notes[0]!.x, notes.at(-1)!.x]
  for (const { x, codes } of notes) {
    // Turns the line's pixels into frames: halfway between the first and the last position is half
    // of the frames played. This holds because playing began at 0.
    const frame = ((x - start) / (end - start)) * stopped * 30
    // A clock shows the frame that has begun, so it may lag by up to one. With the line at 12.4,
    // the code 12 gives a distance of 0.1 and passes, while 11 gives 0.9 and 13 gives 1.1.
    for (const code of codes) expect(Math.abs(frame - 0.5 - secondsOf(code) * 30), code).toBeLessThan(0.6)
  }
  await page.keyboard.press('ArrowRight')
  // One frame is 0.033 s and the comparison allows 0.005, so no other frame would pass.
  await vi.waitFor(async () => expect(await seconds()).toBeCloseTo(stopped + 1 / 30))

  // The click that a typed time begins with doesn't change the clock's unit.
  const clock = 'button[title^="Timecode"]'
  await page.click(clock)
  await page.keyboard.type('1,5')
  await page.keyboard.press('Enter')
  // The comma is a decimal one: 1.5 s are 1 second and 15 frames.
  await vi.waitFor(async () => expect(await textOf(clock)).toBe('00:00:01:15'))
  // Whoever turns to the ruler instead is where they press.
  await page.click(clock)
  await page.keyboard.type('9')
  const ruler = (await (await page.$('[data-testid=timeline-ruler]'))!.boundingBox())!
  await page.mouse.click(ruler.x + 100, ruler.y + 9)
  // The pattern leaves out second 9, so it fails if the typed 9 has been taken over after all.
  await vi.waitFor(async () => expect(await textOf(clock)).toMatch(/00:00:0[1-8]/))
  await page.keyboard.press('Home')
  await vi.waitFor(async () => expect(await seconds()).toBe(0))

  // A key that finds nothing to do says so, once however often it is pressed.
  for (let press = 0; press < 3; press++) await page.keyboard.press('Semicolon')
  await page.waitForSelector('text/Dazu braucht es einen Bereich')
  expect(await page.$$('#global-toast-container > :not(.gt-leaving)')).toHaveLength(1)

  // The timeline follows what is put behind its last clip.
  for (let count = 2; count <= 5; count++) {
    await card.click()
    await page.waitForSelector(`text/×${count}`)
  }
  const scrolled = () =>
    page.$eval('[data-track-type=video]', (lane) => lane.closest('.overflow-auto')!.scrollLeft)
  await vi.waitFor(async () => expect(await scrolled()).toBeGreaterThan(0))
  // Zoomed out there, the film before it comes into sight, too.
  for (const button of ['Zoom Out', 'Zoom In']) {
    for (let step = 0; step < 9; step++) await page.click(`button[title^="${button}"]`)
    // Checked after zooming out and again after zooming in: everything fits at first, and the way
    // back in must not jump off to the end.
    expect(await scrolled()).toBe(0)
  }
  // Pushed aside by hand, so that there is something to return from when playing begins.
  await page.$eval('[data-track-type=video]', (lane) => lane.closest('.overflow-auto')!.scrollTo(99, 0))
  // Playing begins in sight of the playhead.
  await page.keyboard.press('KeyL')
  await vi.waitFor(async () => expect(await scrolled()).toBe(0))
  await page.keyboard.press('KeyK')
  // Each undo takes back one added film, down to the single one that the next test expects.
  for (let count = 4; count >= 1; count--) {
    await pressKeys(page, 'Control+KeyZ')
    await page.waitForSelector(`text/×${count}`)
  }

  // In a field that nobody has typed in, Ctrl+Z leaves the one before it alone.
  const [media, layers] = ['Medien', 'Ebenen'].map((word) => `input[placeholder^="${word}"]`)
  await page.type(media!, 'x')
  await page.keyboard.press('Backspace')
  await page.click(layers!)
  await pressKeys(page, 'Control+KeyZ')
  // The x was typed and deleted in the first field. An undo that reached over from the second
  // would bring it back.
  expect(await page.$eval(media!, (field) => (field as HTMLInputElement).value)).toBe('')
})

test('the work is there again after the host was killed, and so is the window as it was arranged', async () => {
  const resizer = (await page.$('[aria-label="Breite des rechten Panels"]'))!
  await resizer.focus()
  const before = await sidebarWidth()
  await page.keyboard.press('ArrowLeft')
  // One press of the arrow key is 16 pixels, and to the left means wider, as the panel is on the
  // right.
  await vi.waitFor(async () => expect(await sidebarWidth()).toBe(before + 16))
  expect(await resizer.evaluate((bar) => Number(bar.ariaValueNow))).toBe(before + 16)
  await saveProject(page, folder)
  // Killed and not stopped, so nothing can be written on the way out. What comes back must have
  // been stored before.
  await app.crash()
  await open()
  await page.waitForSelector('text/×1')
  expect(savedTimeline().tracks[0].clips).toHaveLength(1)
  await vi.waitFor(async () => expect(await sidebarWidth()).toBe(before + 16))
})

test('who only looked around finds the project at that place again, and has changed no file', async () => {
  // Taken before anything is touched, and compared with the file as a whole at the end.
  const before = readFileSync(timelineFile, 'utf8')
  await page.waitForSelector('.timeline-clip')
  const clipWidth = () => page.$eval('.timeline-clip', (clip) => clip.getBoundingClientRect().width)
  const usualWidth = await clipWidth()
  await pressKeys(page, 'Control+Minus')
  await vi.waitFor(async () => expect(await clipWidth()).not.toBe(usualWidth))
  const width = await clipWidth()
  await page.locator('[title^="Audio Scrubbing: ON"]').click()
  await page.keyboard.press('End')
  await vi.waitFor(async () => expect(await seconds()).toBeGreaterThan(9))
  const left = await seconds()
  // Noted once the playhead rests.
  await page.waitForFunction(() =>
    localStorage.getItem('video-editor-places')?.includes('"playheadPosition":10'),
  )
  await app.stop()
  await open()
  await page.waitForSelector('.timeline-clip')
  await vi.waitFor(async () => expect(await seconds()).toBe(left))
  await vi.waitFor(async () => expect(await clipWidth()).toBe(width))
  await page.waitForSelector('[title^="Audio Scrubbing: OFF"]')
  // The places, the zoom and the scrubbing switch came back although the timeline file has not
  // changed by a single character.
  expect(readFileSync(timelineFile, 'utf8')).toBe(before)
})

test('what was tried while the project could only be looked at stays when it is edited after all', async () => {
  await app.stop()
  const lock = { user: 'Anna', hostname: 'schnittplatz', pid: 1, openedAt: new Date().toISOString() }
  // A lock in another person's name, written while the app is stopped, makes the next start ask
  // whether to just look.
  writeFileSync(join(folders.projectsRoot, 'Testfilm/.lock'), JSON.stringify(lock))
  await open()
  await page.locator('button ::-p-text(Nur ansehen)').click()
  await page.waitForSelector('text/×1')
  await pressKeys(page, 'Control+KeyA')
  await pressKeys(page, 'Control+KeyD')
  await page.waitForSelector('text/×2')
  // Someone else's save in the meantime: still one clip, but with a newer time, while this window
  // already shows two.
  const theirs = { ...JSON.parse(readFileSync(timelineFile, 'utf8')), saved_at: new Date().toISOString() }
  writeFileSync(timelineFile, JSON.stringify(theirs))
  await page.locator('button ::-p-text(Trotzdem bearbeiten)').click()
  // Saving is tried again on each round, since the first press may come before the project can be
  // edited.
  await vi.waitFor(async () => {
    await pressKeys(page, 'Control+KeyS')
    expect(savedTimeline().tracks[0].clips).toHaveLength(2)
  })
  // The own state has won with its two clips, and the user is told that there was another one.
  await page.waitForSelector('text/Im Projekt lag inzwischen ein anderer Stand')
})

test('a timeline that can not be read is never overwritten and gives way to an earlier state', async () => {
  await app.stop()
  // JSON that breaks off in the middle, as no parser accepts it.
  writeFileSync(timelineFile, '{"tracks": [')
  await open()
  await page.waitForSelector('text/Die Timeline dieses Projekts ist nicht lesbar')
  await pressKeys(page, 'Control+KeyS')
  // Saving was asked for and the broken text is still there, character by character.
  expect(readFileSync(timelineFile, 'utf8')).toBe('{"tracks": [')
  await page.locator('::-p-text(Sicherungskopie)').click()
  await page.waitForSelector('[data-media-id]')
  await pressKeys(page, 'Control+KeyS')
  // Once the earlier state is loaded, saving works again and replaces the broken file. The read
  // fails while that is still there, and the wait simply tries again.
  await vi.waitFor(() => expect(savedTimeline().tracks).toHaveLength(2))
})
