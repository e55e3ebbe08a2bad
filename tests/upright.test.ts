/*
 * Turns a film project upright in the running app and checks that the film fills the new frame,
 * mainly by the object-fit and object-position of the preview's videos. The tests share one app
 * and page and build on each other: the first writes a title, chooses 9:16 and cuts the film in
 * two, the next ones crop and compose those two clips, and a later one moves the same title. They
 * therefore have to run in the order in which they stand.
 */
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import type { RunningApp } from './app'
import { button, click, onPicture, prepareChain, pressKeys, startWithFilm, testFolder } from './helpers'

const folder = testFolder('upright')
let app: RunningApp
let page: Page

prepareChain(async () => {
  app = await startWithFilm(folder)
  page = app.page
})

async function drag(from: [number, number], to: [number, number]) {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 6 })
  await page.mouse.up()
}
const selected = () => page.$eval('aside h2, aside h3', (heading) => heading.textContent)
const clips = () => page.$$('[data-track-type=video] [data-clip-id]')
const press = (text: string) => page.locator(`aside ::-p-text(${text})`).click()
/** How the films that are there lie in the frame. */
const fits = () =>
  page.$$eval('[data-preview-container] video', (videos) =>
    videos.map((video) => {
      const { objectFit, objectPosition } = getComputedStyle(video)
      return `${objectFit} ${objectPosition}`
    }),
  )

test('a film becomes upright with a few presses', async () => {
  await page.keyboard.press('t')
  await page.mouse.click(...(await onPicture(page, 50, 75)))
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  await page.keyboard.type('Ein Titel, der fast die ganze Breite des Bildes einnimmt, und noch etwas')
  await page.keyboard.press('Enter')
  await page.keyboard.press('t')

  await click(page, '[title="Bildformat des Projekts"]')
  await click(page, '[role=menu] ::-p-text(9:16)')
  // How far the title sticks out on its worse side; below zero it lies inside on both. In a frame
  // from 100 to 300, a title from 110 to 290 gives -10, one from 110 to 320 gives 20.
  const overhang = () =>
    page.$eval('[data-text-content]', (title) => {
      const [own, frame] = [title, title.closest('[data-preview-container]')!].map((element) =>
        element.getBoundingClientRect(),
      )
      return Math.max(frame!.left - own!.left, own!.right - frame!.right)
    })
  await vi.waitFor(async () => expect(await overhang()).toBeLessThan(0))

  await (await clips())[0]!.click()
  await vi.waitFor(async () => expect(await selected()).toBe('Video'))
  // Cut in two, both are filled at once.
  await page.keyboard.press('Home')
  // Nine frames from the start the playhead stands inside the clip, where a cut leaves a piece on
  // each side.
  for (let i = 0; i < 9; i++) await page.keyboard.press('ArrowRight')
  await pressKeys(page, 'Control+KeyK')
  await vi.waitFor(async () => expect(await clips()).toHaveLength(2))
  await (await clips())[0]!.click()
  await pressKeys(page, 'Control+KeyA')
  await press('Frame')
  await press('Freie Ränder füllen')
  // The press was made with both clips chosen. The second one, looked at alone, must have got the
  // darkening too, and a single undo must take it away again.
  await (await clips())[1]!.click()
  await page.waitForSelector('aside ::-p-text(Abdunkeln)')
  await pressKeys(page, 'Control+KeyZ')
  await page.waitForSelector('aside ::-p-text(Abdunkeln)', { hidden: true })
  await pressKeys(page, 'Control+KeyA')
  await click(page, button('Ausfüllen'))
  await page.waitForSelector('aside ::-p-text(Gilt für alle)')
  await vi.waitFor(async () => expect(await fits()).toContain('cover 50% 50%'))
  expect(await fits()).not.toContain('contain 50% 50%')
})

test('the mouse chooses the part of a film that fills the frame, without baring the ground', async () => {
  await (await clips())[1]!.click()
  // Also while another one is seen.
  await page.keyboard.press('Home')
  await click(page, button('Im Bild zuschneiden'))
  await page.waitForSelector('[data-crop-frame]')
  // Covering the upright frame, a 16:9 film is 3.16 frame widths wide, so 2.16 of them are out of
  // sight. A pull of 84 - 30 = 54% of the frame moves the position by 0.54 / 2.16 = 25 points,
  // from 50% to about 25%.
  await drag(await onPicture(page, 30, 40), await onPicture(page, 84, 40))
  await vi.waitFor(async () => expect(String(await fits())).toMatch(/cover 2[45][.\d]*% 50%/))
  // 85% of the frame would be 39 points, more than the 25 that are left, so the film stops with
  // its edge at 0%. The way down changes nothing, as the film is no higher than the frame.
  await drag(await onPicture(page, 10, 40), await onPicture(page, 95, 60))
  await vi.waitFor(async () => expect(await fits()).toContain('cover 0% 50%'))
  // Only the second pull is undone; the place from the first one comes back.
  await pressKeys(page, 'Control+z')
  await vi.waitFor(async () => expect(String(await fits())).toMatch(/cover 2[45][.\d]*% 50%/))
  await page.keyboard.press('Escape')
})

test('what a composition is made of fills the frame with it', async () => {
  await (await clips())[0]!.click()
  await click(page, 'button[title="Einstellungen"]')
  await click(page, '[role=menu] ::-p-text(Pre-Compose)')
  await page.waitForSelector('[role=dialog]')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await (await clips())[0]!.click()
  await press('Frame')
  await click(page, button('Ganz'))
  await vi.waitFor(async () => expect(await fits()).toContain('contain 50% 50%'))
  await click(page, button('Ausfüllen'))
  await vi.waitFor(async () => expect(String(await fits())).not.toMatch(/contain/))
})

test('a title that is still coming in snaps to the middle by where it will stand', async () => {
  await page.locator('[data-clip-id][data-type="text"]').click()
  await vi.waitFor(async () => expect(await selected()).toBe('Text'))
  await press('Animation')
  await click(page, 'aside button[title="Von links"]')
  // It is played once; then the playhead goes into the middle of its way.
  await page.waitForSelector('button[title^="Pause"]', { hidden: true })
  await page.keyboard.press('Home')
  for (let i = 0; i < 7; i++) await page.keyboard.press('ArrowRight')
  await press('Inhalt')
  const placeX = () => page.$eval('aside [aria-label="Position X"]', (field) => field.textContent)
  // The title is measured anew before each pull, since it is grabbed where it is drawn now.
  // Halfway through its animation that is not where it will come to rest, and it is the resting
  // place that Position X shows and that has to snap.
  const move = async (pixels: number) => {
    const title = await page.$eval('[data-text-content]', (text): [number, number] => {
      const { x, y, width, height } = text.getBoundingClientRect()
      return [x + width / 2, y + height / 2]
    })
    await drag(title, [title[0] + pixels, title[1]])
  }
  await move(40)
  await vi.waitFor(async () => expect(await placeX()).not.toBe('0 px'))
  // One pixel less than it came from: the middle takes it.
  await move(-39)
  await vi.waitFor(async () => expect(await placeX()).toBe('0 px'))
})

test('what a model is to make for a film has its shape, also when that changes', async () => {
  await click(page, 'aside button[title="KI-Chat"]')
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  const form = 'section[aria-label="Auto-Video"] > button'
  await click(page, form)
  // The project is upright already when this begins. Going to 16:9 and back shows that the form
  // follows each change instead of keeping the shape it opened with.
  for (const shape of ['9:16', '16:9', '9:16']) {
    await click(page, '[title="Bildformat des Projekts"]')
    await click(page, `[role=menu] ::-p-text(${shape})`)
    await page.waitForSelector(`${form} ::-p-text(${shape})`)
  }
})
