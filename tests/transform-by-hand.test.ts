/*
 * Moves, scales and turns clips with the mouse on the picture and reads the outcome from the side
 * panel. The tests form a chain on one project with a film and a title: the title written in the
 * first is used by the later ones, and changes are mostly undone so that the next test starts from
 * known values. Places on the picture go through at(), in percent, and grips are looked up by
 * handle(). Panel values are polled with vi.waitFor, as they follow the mouse with a delay. For
 * the last test the app is stopped, its project file changed and the app started again.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import {
  click,
  foldersIn,
  onPicture,
  prepareChain,
  pressKeys,
  startWithFilm,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('transform')
let app: RunningApp
let page: Page

prepareChain(async () => {
  app = await startWithFilm(folder)
  page = app.page
})

const at = (x: number, y: number) => onPicture(page, x, y)
/**
 * Moves in eight steps, so the app receives moves on the way and not just the final place. The
 * button stays down while Space is pressed, and the release ends the drag.
 */
async function drag(from: [number, number], to: [number, number]) {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 8 })
  // The film doesn't play before the hand has let go, which would lose what it holds.
  await page.keyboard.press('Space')
  await page.mouse.up()
}
/**
 * The middle of a grip in pixels of the window, the same unit that at() gives, so both can be ends
 * of a drag. It is looked up anew for each drag, since grips move along with the clip.
 */
const handle = (name: string) =>
  page.$eval(`[data-handle=${name}]`, (grip): [number, number] => {
    const { x, y, width, height } = grip.getBoundingClientRect()
    return [x + width / 2, y + height / 2]
  })
const shownValue = (label: string) =>
  page.$eval(`aside [aria-label="${label}"]`, (field) => field.textContent ?? '')
const place = async () => [await shownValue('Position X'), await shownValue('Position Y')]
const selected = () => page.$eval('aside h2, aside h3', (heading) => heading.textContent)

test('a title over a film is picked by a press, moved to the middle and put back in one step', async () => {
  await page.keyboard.press('t')
  await page.mouse.click(...(await at(30, 30)))
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  await page.keyboard.type('Titel')
  await page.keyboard.press('Enter')
  await page.keyboard.press('t')
  // Read after the title is written, as the place to which the undo at the end must return.
  const before = await place()

  // Pressing beside the title picks the film first, so the press at 30, 30 has to change the
  // choice and can't pass on a title that was still chosen.
  await page.mouse.click(...(await at(70, 70)))
  await vi.waitFor(async () => expect(await selected()).toBe('Video'))
  await page.mouse.click(...(await at(30, 30)))
  await vi.waitFor(async () => expect(await selected()).toBe('Text'))

  const [x, y] = await at(50, 50)
  // The title is let go two pixels right of the middle and one above it. The panel must still say
  // exactly 0 px, so the middle has to draw it in.
  await drag(await at(30, 30), [x + 2, y - 1])
  await vi.waitFor(async () => expect(await place()).toEqual(['0 px', '0 px']))
  // One undo must bring back the old place, although the drag consisted of many moves.
  await pressKeys(page, 'Control+z')
  await vi.waitFor(async () => expect(await place()).toEqual(before))
})

test('two quick presses open the title for writing', async () => {
  await page.mouse.click(...(await at(30, 30)), { count: 2, delay: 20 })
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  await page.keyboard.press('Escape')
})

test('a corner scales the film around its middle, the knob turns it', async () => {
  await page.mouse.click(...(await at(70, 70)))
  await vi.waitFor(async () => expect(await selected()).toBe('Video'))
  // The film fills the frame, so its corner goes from 50 percent off the middle to 25, which
  // halves it. Rounding to whole pixels may leave 49-odd instead of 50.
  await drag(await handle('tl'), await at(25, 25))
  await vi.waitFor(async () => expect(await shownValue('Skalierung: Wert')).toMatch(/^(49|50)(\.\d)?%$/))
  const [x, y] = await handle('rotate')
  const [middleX, middleY] = await at(50, 50)
  // The knob stands above the middle by middleY - y. Taking it the same distance to the right is a
  // quarter turn, and the one pixel further down must not keep the value from being 90°.
  await drag([x, y], [middleX + (middleY - y), middleY + 1])
  await vi.waitFor(async () => expect(await shownValue('Rotation: Wert')).toBe('90°'))
  // Two undos for two drags: the first takes back the turn, the second the size.
  await pressKeys(page, 'Control+z')
  await pressKeys(page, 'Control+z')
  await vi.waitFor(async () => expect(await shownValue('Skalierung: Wert')).toBe('100%'))
  await page.focus('aside [type=range][aria-label="Skalierung"]')
  // One press of an arrow key on the slider is worth one percent, and is undone as a step of its
  // own.
  await page.keyboard.press('ArrowLeft')
  await vi.waitFor(async () => expect(await shownValue('Skalierung: Wert')).toBe('99%'))
  await pressKeys(page, 'Control+z')
  await vi.waitFor(async () => expect(await shownValue('Skalierung: Wert')).toBe('100%'))
})

test('Escape gives a drag up, on the picture and on a slider, and the clip stays in hand', async () => {
  const slider = await page.waitForSelector('aside [type=range][aria-label="Skalierung"]')
  const { x, y, width } = (await slider!.boundingBox())!
  const before = await place()
  // The first pair of points drags the film on the picture, the second the slider from a quarter
  // to half of its width.
  for (const [from, to] of [
    [await at(50, 50), await at(60, 60)],
    [
      [x + width / 4, y + 8],
      [x + width / 2, y + 8],
    ],
  ] as [number, number][][]) {
    await page.mouse.move(...from!)
    await page.mouse.down()
    await page.mouse.move(...to!, { steps: 8 })
    await page.keyboard.press('Escape')
    // The button is still down after Escape. Moving on must not take the drag up again, nor may
    // the release set a value.
    await page.mouse.move(to![0] + 5, to![1], { steps: 3 })
    await page.mouse.up()
  }
  await vi.waitFor(async () => expect(await shownValue('Skalierung: Wert')).toBe('100%'))
  expect([await selected(), ...(await place())]).toEqual(['Video', ...before])
})

test('clips that are chosen together grow together, in one step', async () => {
  await pressKeys(page, 'Control+a')
  // The lower right corner goes from 100 to 75 percent, halfway to the middle, so both clips
  // should end near half their size.
  await drag(await handle('br'), await at(75, 75))
  const sizes = async () => {
    const found: string[] = []
    for (const type of ['text', 'video']) {
      // The panel is read for one clip at a time, so each is clicked in the timeline first. That
      // changes the selection but must not add a step to undo.
      await click(page, `[data-clip-id][data-type="${type}"]`)
      found.push(await shownValue('Skalierung: Wert'))
    }
    return found.join()
  }
  await vi.waitFor(async () => expect(await sizes()).toMatch(/^(49|50)(\.\d)?%,(49|50)(\.\d)?%$/))
  await pressKeys(page, 'Control+z')
  await vi.waitFor(async () => expect(await sizes()).toBe('100%,100%'))
})

test('a composition of a film and a title is taken by the corners of its whole picture, and seen until it is undone', async () => {
  await pressKeys(page, 'Control+a')
  await click(page, '[title="Einstellungen"]')
  await page.locator('[role^=menuitem]::-p-text(Pre-Compose)').click()
  await page.locator('[role=dialog] button::-p-text(OK)').click()
  await vi.waitFor(async () => expect(await selected()).toBe('Komposition'))
  // The new composition must have its grip in the corner of the whole picture. A difference below
  // half a pixel is accepted.
  const corner = (await at(0, 0)).map((value) => expect.closeTo(value, 0))
  await vi.waitFor(async () => expect(await handle('tl')).toEqual(corner))
  // As long as the pictures of a clip that is gone are kept.
  await sleep(2500)
  // The search starts before the undo, so that even a message that flashes up briefly is caught.
  // Running out of time is the good case here and becomes null.
  const lost = page.waitForSelector('text/Missing Composition', { timeout: 1000 }).catch(() => null)
  await pressKeys(page, 'Control+z')
  expect(await lost).toBeNull()
  // Chooses the film again, whose grips the next test drags.
  await click(page, '[data-clip-id][data-type="video"]')
})

test('a small picture is dragged with the box of the frame that it is limited to', async () => {
  // Halves the film, which then covers 25 to 75 percent of the picture. Its box should therefore
  // begin at X = 25.
  await drag(await handle('tl'), await at(25, 25))
  await page.locator('aside [role=tab]::-p-text(Frame)').click()
  await click(page, 'aside [aria-label="Auf Box begrenzen"]')
  const left = async () => Number.parseFloat(await shownValue('X'))
  await vi.waitFor(async () => expect(await left()).toBeCloseTo(25, 0))
  // Eleven percent to the right moves the left edge of the box from 25 to 36. A box that stayed
  // behind would still say 25.
  await drag(await at(60, 60), await at(71, 60))
  await vi.waitFor(async () => expect(await left()).toBeCloseTo(36, 0))
  // Three steps are taken back: the drag, the limit to the box and the new size.
  for (let step = 0; step < 3; step++) await pressKeys(page, 'Control+z')
  await page.locator('aside [role=tab]::-p-text(Einfach)').click()
  await vi.waitFor(async () => expect(await shownValue('Skalierung: Wert')).toBe('100%'))
})

test('both parts of a place are typed one after the other', async () => {
  await click(page, 'aside [aria-label="Position X"]')
  await page.keyboard.type('90')
  // Tab has to accept the 90 and go on to the field for Y, so that the 50 lands there without
  // another click. Each value is a step of its own, hence two undos.
  await page.keyboard.press('Tab')
  await page.keyboard.type('50')
  await page.keyboard.press('Enter')
  await vi.waitFor(async () => expect(await place()).toEqual(['90 px', '50 px']))
  await pressKeys(page, 'Control+z')
  await pressKeys(page, 'Control+z')
  await vi.waitFor(async () => expect(await place()).toEqual(['0 px', '0 px']))
})

/** Lets the title cut out the film, in the closed project. */
function cutOut() {
  const file = timelineFileIn(folder)
  const timeline = JSON.parse(readFileSync(file, 'utf8'))
  const clips: TimelineClip[] = timeline.tracks.flatMap((track: TimelineTrack) => track.clips)
  const matte = {
    trackMatteSource: clips.find(({ type }) => type === 'text')!.id,
    trackMatteType: 'alpha' as const,
  }
  for (const { tracks } of [timeline, ...(timeline.compositions ?? [])])
    for (const track of tracks as TimelineTrack[])
      track.clips = track.clips.map((clip) => (clip.type === 'video' ? { ...clip, ...matte } : clip))
  writeFileSync(file, JSON.stringify(timeline))
}

test('a film that a title cuts out is taken inside of the letters, and the title after a click on its clip', async () => {
  await app.stop()
  cutOut()
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder) })
  // The helpers use the variable of the module, which would otherwise still point to the page of
  // the stopped app.
  page = app.page
  await page.waitForSelector('[data-preview-container] video')
  await page.mouse.click(...(await at(70, 70)))
  // The press at 70, 70 lies outside of the letters. The one at 30, 30 hits them and must choose
  // the film that is seen through them, not the title.
  await page.mouse.click(...(await at(30, 30)))
  await vi.waitFor(async () => expect(await selected()).toBe('Video'))
  await drag(await at(30, 30), await at(40, 30))
  // The drag covers a tenth of the width, which would be 192 px on a picture 1920 wide.
  await vi.waitFor(async () => expect(Number.parseInt((await place())[0]!, 10)).toBeGreaterThan(100))
  await pressKeys(page, 'Control+z')

  await page.locator('[data-clip-id][data-type="text"]').click()
  await vi.waitFor(async () => expect(await selected()).toBe('Text'))
  const [before] = await place()
  // The same drag from the same point as before. With the title chosen in the timeline, it must
  // move the title this time.
  await drag(await at(30, 30), await at(40, 30))
  await vi.waitFor(async () => expect((await place())[0]).not.toBe(before))
})
