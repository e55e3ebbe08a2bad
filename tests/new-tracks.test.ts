import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ElementHandle, Page } from 'puppeteer-core'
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

test('a time typed into the clock ends with frames, and what is dropped for a new track lies there', async () => {
  await page.click('button[title^="Timecode"]', { count: 2 })
  await page.keyboard.type('0:02:15')
  await page.keyboard.press('Enter')
  await page.waitForSelector('button[title^="Timecode"]::-p-text(00:00:02:15)')
  const zone = (await page.waitForSelector(button('+Video'))) as ElementHandle<Element>
  await page.$eval(
    '[data-media-id]',
    (card, target) => {
      const dataTransfer = new DataTransfer()
      const send = (element: Element, type: string) =>
        element.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
      send(card.querySelector('[draggable=true]') ?? card, 'dragstart')
      for (const type of ['dragenter', 'dragover', 'drop']) send(target, type)
    },
    zone,
  )
  await vi.waitFor(async () =>
    expect(await page.$$('[data-track-type=video] [data-clip-id]')).toHaveLength(2),
  )
  const starts = await page.$$eval('[data-track-type=video] [data-clip-id]', (clips) =>
    clips.map((clip) => clip.getBoundingClientRect().left),
  )
  // Fifty pixels a second.
  expect(starts[0]! - starts[1]!).toBeCloseTo(125, -1)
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
