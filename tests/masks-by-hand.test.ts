/*
 * These tests work the mask editor of a running app with real pointer moves and key presses, then
 * read the corners back from the page. The app is started with one film whose clip is chosen and
 * whose frame tab is open. The tests share that page and build on each other: the double click
 * test adds no mask and uses the rectangle that the first one leaves. Much of what is checked is
 * which thing Delete, undo or Escape applies to when several could be meant.
 */
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import type { RunningApp } from './app'
import { onPicture, prepareTests, pressKeys, startWithFilm, testFolder } from './helpers'

const folder = testFolder('masks-by-hand')
let app: RunningApp
let page: Page

prepareTests(async () => {
  app = await startWithFilm(folder)
  page = app.page
  await page.click('[data-track-type=video] [data-clip-id]')
  await page.locator('aside [role=tab]::-p-text(Rahmen), aside [role=tab]::-p-text(Frame)').click()
})

/**
 * Waits until the element is there and answers its centre in page coordinates, as the mouse needs
 * them. An element without a box on the page makes this throw.
 */
const middleOf = async (selector: string): Promise<[number, number]> => {
  const { x, y, width, height } = (await (await page.waitForSelector(selector))!.boundingBox())!
  return [x + width / 2, y + height / 2]
}

test('a drawn corner follows the pointer, and one step takes it back', async () => {
  await page.click('[aria-label="Rechteck-Maske hinzufügen"]')
  const corner = '[data-mask-vertex="0"]'
  const from = await middleOf(corner)
  const to: [number, number] = [from[0] + 60, from[1] + 40]
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 8 })
  await page.mouse.up()
  // Measures the corner anew at each call, so that waitFor can repeat it until the corner is
  // within two pixels of the place.
  const near = async (place: [number, number]) => {
    const [x, y] = await middleOf(corner)
    expect(Math.hypot(x - place[0], y - place[1])).toBeLessThan(2)
  }
  await vi.waitFor(() => near(to))
  await pressKeys(page, 'Control+KeyZ')
  // The pointer went there in eight moves, yet a single undo has to lead back to the start.
  await vi.waitFor(() => near(from))
  // A second time there is no corner chosen, and the picture stays.
  for (const _ of [1, 2]) await pressKeys(page, 'Delete')
  await vi.waitFor(async () => expect(await page.$$('[data-mask-vertex]')).toHaveLength(3))
  await pressKeys(page, 'Control+KeyZ')
  // A locked mask keeps the corner that was chosen before.
  await page.mouse.click(...(await middleOf(corner)))
  // The lock must withstand Delete. The count of four after unlocking also proves that the undo
  // above brought the deleted corner back.
  await page.click('[data-mask-id] [title="Sperren"]')
  await pressKeys(page, 'Delete')
  await page.click('[data-mask-id] [title="Entsperren"]')
  expect(await page.$$('[data-mask-vertex]')).toHaveLength(4)
  // Of a marker that has the focus, it takes away that.
  await pressKeys(page, 'Alt+KeyM')
  const marker = '[data-owns-keys*=F2]'
  // Delete goes to the element with the focus, so the marker has to hold it before the key is
  // pressed.
  await (await page.waitForSelector(marker))!.focus()
  await pressKeys(page, 'Delete')
  await page.waitForSelector(marker, { hidden: true })
  expect(await page.$$('[data-mask-id]')).toHaveLength(1)
})

test('a point that a double click sets on the line is chosen: Delete takes that', async () => {
  // The transforms tell where the corners are, in their order. Comparing them shows that Delete
  // took the new point and not one of the old corners, which a mere count would miss.
  const places = () =>
    page.$$eval('[data-mask-vertex]', (all) => all.map((one) => one.getAttribute('transform')))
  const before = await places()
  const [from, to] = [await middleOf('[data-mask-vertex="0"]'), await middleOf('[data-mask-vertex="1"]')]
  await page.mouse.click((from[0] + to[0]) / 2, (from[1] + to[1]) / 2, { count: 2 })
  await vi.waitFor(async () => expect(await places()).toHaveLength(before.length + 1))
  await pressKeys(page, 'Delete')
  await vi.waitFor(async () => expect(await places()).toEqual(before))
})

// Each way to the pen is a function, because the page does not exist yet when this table is built.
test.each([
  ['the pen', () => pressKeys(page, 'p')],
  ['who draws by hand, but only presses,', () => page.click('[aria-label="Freihand zeichnen"]')],
  [
    'who chooses a drawn form once more',
    async () => {
      await page.click('[aria-label="Maskenform"]')
      await page.locator('[role^=menuitem]::-p-text(Selbst zeichnen)').click()
    },
  ],
])('%s draws a mask that cuts the clip', async (_, take) => {
  // Masks of earlier tests may still be there, so the new one is counted on top of them.
  const before = (await page.$$('[data-mask-id]')).length
  await pressKeys(page, 'Escape')
  await take()
  await page.waitForSelector('[data-testid=pen-tool]')
  const setCorners = async (...places: [x: number, y: number][]) => {
    for (const [x, y] of places) await page.mouse.click(...(await onPicture(page, x, y)))
  }
  // Undo takes the third corner away again and leaves two. The pull that Escape ends adds none,
  // and (50, 80) becomes the new third. The last click on (20, 20) closes the form, which makes
  // three corners in all.
  await setCorners([20, 20], [80, 20], [60, 60])
  // A corner in the wrong place goes, and not what was done before in the film.
  await pressKeys(page, 'Control+KeyZ')
  // Escape takes back what the hand is drawing, and leaves the corners before it.
  await page.mouse.move(...(await onPicture(page, 70, 40)))
  await page.mouse.down()
  await page.mouse.move(...(await onPicture(page, 70, 70)), { steps: 4 })
  await pressKeys(page, 'Escape')
  await page.mouse.up()
  // The film may run on for a moment.
  await pressKeys(page, 'Space')
  // The pen is gone while the film plays and comes back when it stops, with the two corners kept:
  // without them the form could not close with three.
  await page.waitForSelector('[data-testid=pen-tool]', { hidden: true })
  await pressKeys(page, 'Space')
  await page.waitForSelector('[data-testid=pen-tool]')
  await setCorners([50, 80], [20, 20])
  await vi.waitFor(async () => expect(await page.$$('[data-mask-id]')).toHaveLength(before + 1))
  expect(await page.$$('[data-mask-vertex]')).toHaveLength(3)
  await page.waitForSelector('[data-clip-mask]')
  await page.waitForSelector('[data-testid=pen-tool]', { hidden: true })
})

test('nobody draws in vain around a clip of a locked track', async () => {
  await pressKeys(page, 'KeyP')
  await page.waitForSelector('[data-testid=pen-tool]')
  await page.locator('[aria-label^="Lock: Main"]').click()
  await page.waitForSelector('text/Der ausgewählte Clip ist gesperrt.')
  await page.locator('[aria-label^="Unlock: Main"]').click()
  // The pen has to be there after unlocking without a second press of P.
  await page.waitForSelector('[data-testid=pen-tool]')
  await pressKeys(page, 'Escape')
})

test('who writes notes with a corner chosen takes back letters, not the corner', async () => {
  await page.click('[aria-label="Rechteck-Maske hinzufügen"]')
  await page.mouse.click(...(await middleOf('[data-mask-vertex="3"]')))
  await page.click('[role=tab][title=Projekt]')
  const notes = await page.waitForSelector('textarea[placeholder^="Notizen zum Projekt"]')
  await notes!.type('Meer')
  await pressKeys(page, 'Backspace')
  // Backspace belongs to the text field: "Meer" loses its last letter and the rectangle keeps its
  // four corners.
  await vi.waitFor(async () => expect(await notes!.evaluate(({ value }) => value)).toBe('Mee'))
  expect(await page.$$('[data-mask-vertex]')).toHaveLength(4)
})

test('once all clips are chosen the Delete key means them, not a corner that was chosen before', async () => {
  const clips = () => page.$$('[data-track-type=video] [data-clip-id]')
  await page.click('[data-media-id] button')
  await vi.waitFor(async () => expect(await clips()).toHaveLength(2))
  await (await clips())[0]!.click()
  // The test before leaves the project tab open, and the button for a mask is looked for under
  // this one.
  await page.click('[role=tab][title=Eigenschaften]')
  await page.click('[aria-label="Rechteck-Maske hinzufügen"]')
  // It is still worked on once the film has run for a moment.
  await pressKeys(page, 'Space')
  await page.waitForSelector('[data-mask-vertex]', { hidden: true })
  await pressKeys(page, 'Space')
  await page.mouse.click(...(await middleOf('[data-mask-vertex="0"]')))
  await pressKeys(page, 'Control+KeyA')
  await pressKeys(page, 'Delete')
  // Both clips have to go. Had Delete meant the corner, two clips would remain.
  await vi.waitFor(async () => expect(await clips()).toHaveLength(0), 10_000)
})
