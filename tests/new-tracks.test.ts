import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import type { RunningApp } from './app'
import { button, click, prepareChain, pressKeys, startWithFilm, testFolder } from './helpers'

const folder = testFolder('new-tracks')
let app: RunningApp
let page: Page

prepareChain(async () => {
  app = await startWithFilm(folder)
  page = app.page
})

async function middleOf(selector: string) {
  const { x, y, width, height } = (await (await page.waitForSelector(selector))!.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** Drags the first medium to a place of the window. */
const dropMedium = (place: { x: number; y: number }) =>
  page.$eval(
    '[data-media-id]',
    (card, { x, y }) => {
      const dataTransfer = new DataTransfer()
      const at = { dataTransfer, clientX: x, clientY: y, bubbles: true, cancelable: true }
      const send = (element: Element, type: string) => element.dispatchEvent(new DragEvent(type, at))
      send(card.querySelector('[draggable=true]') ?? card, 'dragstart')
      const target = document.elementFromPoint(x, y)!
      for (const type of ['dragenter', 'dragover', 'drop']) send(target, type)
    },
    place,
  )

test('a time typed into the clock ends with frames, and what is dropped for a new track lies there', async () => {
  await page.click('button[title^="Timecode"]', { count: 2 })
  await page.keyboard.type('0:02:15')
  await page.keyboard.press('Enter')
  await page.waitForSelector('button[title^="Timecode"]::-p-text(00:00:02:15)')
  await dropMedium(await middleOf(button('+Video')))
  await vi.waitFor(async () =>
    expect(await page.$$('[data-track-type=video] [data-clip-id]')).toHaveLength(2),
  )
  const starts = await page.$$eval('[data-track-type=video] [data-clip-id]', (clips) =>
    clips.map((clip) => clip.getBoundingClientRect().left),
  )
  // Fifty pixels a second.
  expect(starts[0]! - starts[1]!).toBeCloseTo(125, -1)
})

test('what is dropped right at the playhead lies on the track below it, and the keys mean it', async () => {
  await page.keyboard.down('Control')
  await click(page, '[data-media-id] button')
  await page.keyboard.up('Control')
  const { x } = await middleOf('.timeline-playhead')
  const { y } = await middleOf('[data-track-type=video]:not([data-track-id=t1])')
  await dropMedium({ x, y })
  const dropped = '[data-track-type=video]:not([data-track-id=t1]) [data-clip-id] ~ [data-clip-id]'
  await page.waitForSelector(dropped)
  expect(await page.$$('[data-track-id=t1] [data-clip-id]')).toHaveLength(1)
  await page.mouse.move(x, y, { steps: 3 })
  await page.waitForSelector('.timeline-playhead:hover')
  await page.keyboard.press('Delete')
  await page.waitForSelector(dropped, { hidden: true })
})

test('the subtitle button takes in a file', async () => {
  const file = join(folder, 'Text.srt')
  writeFileSync(file, '1\n00:00:01,000 --> 00:00:03,000\nGuten Morgen\n')
  await click(page, 'button[title="Untertitel generieren"]')
  const [chooser] = await Promise.all([
    page.waitForFileChooser(),
    click(page, '[role=menu] ::-p-text(Aus Datei einfügen)'),
  ])
  await chooser.accept([file])
  await page.waitForSelector('[data-track-type=text] ::-p-text(Guten Morgen)')
})

test('a picture takes its subtitle along when it is deleted with Umschalt+Entf, and says so', async () => {
  // The window of the system has nobody to close it, and may come late.
  await vi.waitFor(async () => {
    await page.keyboard.press('Escape')
    await page.locator('[data-track-id=t1] [data-clip-id]').click()
    expect(await page.$('[data-track-id=t1] [data-clip-id][data-selected]')).not.toBeNull()
  })
  await pressKeys(page, 'Shift+Delete')
  await page.waitForSelector('::-p-text(Mit dem Bild gelöscht: 1 Untertitel)')
})

test('the automation of the lowest of many tracks opens in sight', async () => {
  for (let count = 0; count < 6; count++) await click(page, button('+Audio'))
  const lowest = (await page.$$('.timeline-row')).at(-1)!
  await (await lowest.$('[aria-label^="Weitere Spur-Optionen"], [title^="Weitere Spur-Optionen"]'))!.click()
  await click(page, '[role=menu] ::-p-text(Automation)')
  await vi.waitFor(async () => {
    const name = (await lowest.$(':scope > :nth-child(2) > :first-child'))!
    expect(await name.isIntersectingViewport({ threshold: 0.9 })).toBe(true)
  })

  // At the playhead, too, a click sets a point, and Entf takes that, and no chosen clip.
  await pressKeys(page, 'Home')
  const lane = (await (await lowest.$('.cursor-crosshair'))!.boundingBox())!
  await page.mouse.click(lane.x + 2, lane.y + 20)
  const point = '.cursor-crosshair button'
  await page.waitForSelector(point)
  await pressKeys(page, 'Control+KeyA')
  await page.waitForSelector('.timeline-clip[data-selected]')
  await page.mouse.click(lane.x + 2, lane.y + 20)
  await pressKeys(page, 'Delete')
  await page.waitForSelector(point, { hidden: true })
  expect(await page.$('.timeline-clip[data-selected]')).not.toBeNull()
})

test('a double click on the bin of a track leaves the next one, which moves up there', async () => {
  const count = async () => (await page.$$('[title="Spur löschen"]')).length
  const before = await count()
  await page.click('[title="Spur löschen"]', { count: 2 })
  await vi.waitFor(async () => expect(await count()).toBeLessThan(before))
  expect(await count()).toBe(before - 1)
})

test('a track that is added while the list shows sounds alone is seen', async () => {
  await click(page, 'button[aria-label="Audiospuren"]')
  await vi.waitFor(async () => expect(await page.$('[data-track-type=video]')).toBeNull())
  await click(page, 'button[title="Spur hinzufügen"]')
  await click(page, '[role=menuitem]::-p-text(Text Track)')
  await page.waitForSelector('[data-track-type=text]')
})
