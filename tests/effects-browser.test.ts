/*
 * Walks through the editor window with clicks, keys and drags: effects go from a list onto a clip,
 * a control gets its name, looks are laid over the film, and a clip leads back to its medium. The
 * tests form a chain on one running app and need their order. The first puts the film into the
 * timeline, where the last one looks for it, and leaves the effects list open for the two that
 * follow. Steps wait for texts, cards or clip counts instead of fixed pauses.
 */
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { button, importFilm, makeFilm, prepareChain, pressKeys, testFolder } from './helpers'

const folder = testFolder('effects')
const film = join(folder, 'Strand.mp4')
let app: RunningApp

prepareChain(async () => {
  makeFilm(film, 10)
  app = await startApp({ devPage: 'editor-window' })
})

test('an effect reaches a clip by a click or by dragging it there, and is found again', async () => {
  const { page } = app
  const listed = () =>
    page.$$eval('[aria-label="Effekte"] li', (rows) => rows.map((row) => row.textContent ?? ''))
  // Looks the button up anew at each use, so a list that was drawn again in the meantime leaves no
  // stale handle.
  const row = () => page.locator('[aria-label="Effekte"] li button').waitHandle()

  await (await importFilm(app, film)).click()
  const clip = (await page.waitForSelector('[data-clip-id][title^="Strand"]'))!
  await pressKeys(page, 'Control+Shift+KeyA')

  await page.locator('nav ::-p-text(Effekte)').click()
  await page.locator('[aria-label=Effektart] ::-p-text(Filter)').click()
  await page.type('input[placeholder="Effekte durchsuchen..."]', 'sepia')
  await vi.waitFor(async () => expect(await listed()).toHaveLength(1))
  // No clip may be selected at this click, or the hint to choose one first would not come.
  await (await row()).click()
  await page.waitForSelector('text/Wähle zuerst einen Clip in der Timeline aus.')

  await clip.click({ offset: { x: 100, y: 8 } })
  // Some double-click everything, and mean one.
  await (await row()).click({ count: 2 })
  await page.waitForSelector('text/Sepia angewendet')
  await page.locator('aside ::-p-text(Effekte)').click()
  const onClip = () => page.$$eval('article[aria-label=Sepia]', (cards) => cards.length)
  await vi.waitFor(async () => expect(await onClip()).toBe(1))
  // By now the clip has one Sepia card; the drop must add a second and not replace it.
  await (await row()).drag(clip)
  await clip.drop(await row())
  await vi.waitFor(async () => expect(await onClip()).toBe(2))

  await page.locator('[aria-label="Zu Favoriten hinzufügen"]').click()
  // Sepia was applied twice, yet each of the two lists must name it in a single row.
  for (const chip of ['Favoriten', 'Zuletzt']) {
    await page.locator(`button::-p-text(${chip})`).click()
    await vi.waitFor(async () => expect(await listed()).toEqual([expect.stringContaining('Sepia')]))
  }
})

test('who presses Strg+S while naming a control goes on writing', async () => {
  const { page } = app
  // Leaves the chip that the test before chose last, whose list held nothing but Sepia.
  await page.locator(button('Alle')).click()
  await page.locator('input[placeholder="Effekte durchsuchen..."]').fill('Schieberegler')
  await page.locator('[aria-label="Effekte"] li button::-p-text(Schieberegler)').click()
  // Three clicks select the whole name, so the typing replaces it.
  await page.locator('[aria-label="Name der Steuerung"]').click({ count: 3 })
  await page.keyboard.type('Win')
  await pressKeys(page, 'Control+KeyS')
  await page.waitForSelector('article[aria-label=Win]')
  // The field must still have the focus and its caret at the end: only then does this letter turn
  // Win into Wind.
  await page.keyboard.type('d')
  await page.keyboard.press('Enter')
  await page.waitForSelector('article[aria-label=Wind]')
})

test('a look is laid over the film at the playhead, a second one beside it', async () => {
  const { page } = app
  await page.locator('[aria-label=Effektart] ::-p-text(Overlays)').click()
  const onTrack = () => page.$$eval('[data-track-type=overlay] [data-clip-id]', (clips) => clips.length)
  await page.locator('[data-overlay="particles-snow"]').click()
  await vi.waitFor(async () => expect(await onTrack()).toBe(1))
  await page.waitForSelector('[data-preview-container] canvas[width="960"]')
  await page.locator('[data-overlay="film-grain"]').click()
  await vi.waitFor(async () => expect(await onTrack()).toBe(2))

  // At the film's end it lies over the last pictures: none may follow it in black.
  const lastOn = (type: string) =>
    page.$$eval(`[data-track-type=${type}] [data-clip-id]`, (clips) =>
      Math.max(...clips.map((clip) => Math.round(clip.getBoundingClientRect().right))),
    )
  // The overlay button clicked last may hold the focus and would then get the End key itself.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await pressKeys(page, 'End')
  await page.locator('[data-overlay="vhs-glitch"]').click()
  await vi.waitFor(async () => expect(await onTrack()).toBe(3))
  // Compares the right edges of the last clips in whole pixels: the overlay ends where the film
  // ends.
  expect(await lastOn('overlay')).toBe(await lastOn('video'))
})

test('a clip shows its medium in the pool, which stands as it was left', async () => {
  const { page } = app
  await page.locator('nav ::-p-text(Medien)').click()
  // Chooses the list view before leaving the pool; the button back to the grid, awaited at the
  // end, shows that the choice was kept.
  await page.locator('button[title=Listenansicht]').click()
  await page.locator('nav ::-p-text(Effekte)').click()
  const clip = (await page.waitForSelector('[data-clip-id][title^="Strand"]'))!
  await clip.click({ button: 'right', offset: { x: 100, y: 8 } })
  await page.locator('::-p-text(Reveal in Project)').click()
  await page.waitForSelector('[data-media-id].ring-warning', { visible: true })
  await page.waitForSelector('button[title=Rasteransicht]', { visible: true })
})
